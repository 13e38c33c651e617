export interface CidadeRadar {
  slug: string;
  nome: string;
}

/** What happens in a city now. */
export interface Radar {
  grupos: {
    ativos: number;
    total: number;
    membros: number;
    lista: { nome: string; membros: number; presentes: number; ultima: number | null }[];
  };
  radio: { ouvintes: number; canais: { canal: string; ouvintes: number }[] };
  trazi: { livres: number; online: number };
  marcas: {
    views: number;
    cliques: number;
    no_ar: number;
    lista: { nome: string; slot: string; views: number; cliques: number; fim: number }[];
  };
  posts: { ultimas24: number; hoje: number; porHora: { hora: number; n: number }[] };
  novos: { ultimas24: number; dias7: number; dias30: number };
}

export interface RespostaRadar {
  cidades: CidadeRadar[];
  cidade: CidadeRadar | null;
  radar: Radar | null;
}
