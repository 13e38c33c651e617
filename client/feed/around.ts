import type { Marca } from './hub/records';
import type { GrupoResumo, Person } from './post';

/** What the network does around the feed, as the server sends it for the strip, the column and the pages of the cities. */

/** A radio channel, as far as other screens show it. */
export interface RadioCanal {
  /** Names it; that of a city is "cidade:<slug>". */
  chave: string;
  nome: string;
  /** Somebody is speaking now. */
  aoVivo: boolean;
  falante: string;
  ouvintes: number;
}

export interface CanaisRadio {
  nacional: RadioCanal;
  estados: RadioCanal[];
  cidades: RadioCanal[];
  bairros: RadioCanal[];
  privadas: RadioCanal[];
}

export interface MotoristasLivres {
  livres: number;
  /** The name of the city. */
  cidade: string;
}

/** Who showed a ticket at a door today. */
export interface CheckinsHoje {
  hoje: number;
  eventos: number;
  proximo: { title: string } | null;
}

/** A post that many talk about or like; `score` says how many. */
export interface TrendingPost {
  id: number;
  body: string;
  media_type: string | null;
  author_name: string;
  badge: Person['badge'];
  score: number;
}

export interface Trending {
  hot: TrendingPost[];
  loved: TrendingPost[];
}

/** Somebody who wrote much lately. */
export interface Destaque extends Person {
  posts: number;
  comments: number;
}

/** What the page of a city shows. */
export interface CidadeResumo {
  cidade?: { nome: string };
  grupos: GrupoResumo[];
  eventos: { titulo: string; tipo: string; quando: number; local: string; interessados: number }[];
  profissionais: {
    nome: string;
    verificado: boolean;
    avatar: string | null;
    titulo: string;
    categoria: string;
    bairro: string;
    nota: number;
    avaliacoes: number;
  }[];
  marcas: Marca[];
}

export interface ConviteStats {
  /** How many friends make an ambassador. */
  meta: number;
  accepted: number;
  top: { name: string; n: number }[];
}
