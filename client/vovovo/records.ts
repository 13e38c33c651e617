import type { VovovoIntent } from '../../common/dating';

/** A member's own dating profile. */
export interface VovovoPerfil {
  /** Visible to others; null until the member has chosen. */
  enabled: boolean | null;
  /** Between 18 and 99 whenever it is enabled. */
  age: number | null;
  gender: '' | 'mulher' | 'homem' | 'outro';
  /** Whom the person wants to see. */
  pref: 'ambos' | 'mulheres' | 'homens';
  /** The slug of a city; empty for the city of the account. */
  city: string;
  work: string;
  tagline: string;
  bio: string;
  /** How far away people may be, in km. */
  max_km: number;
  /** The main photo stands above the city's feed. */
  show_in_plaza: boolean;
  intent: VovovoIntent | null;
  /** At most eight. */
  interests: string[];
  /** Verified by a selfie, and when. */
  verified: boolean;
  verified_at: number | null;
}

/** One of the member's own dating photos; the main one comes first. */
export interface VovovoFoto {
  id: number;
  url: string;
}

/** Somebody as the deck, the grid, the lists and the detail view draw them. */
export interface VovovoCard {
  sub: string;
  name: string;
  age: number | null;
  photo: string | null;
  /** All of them, the main one first. */
  photos: string[];
  cityName: string;
  city: string;
  region: string;
  /** From the viewer's city to the person's; null within one city. Nobody's own position is known. */
  km: number | null;
  intent: VovovoIntent | null;
  interests: string[];
  commonInterests: string[];
  online: boolean;
  verified: boolean;
  matchComigo: boolean;
  flechouParaMim: boolean;
  curtidaPorMim: boolean;
  flechadaPorMim: boolean;
  /** How many like the person. */
  curtidas: number;
  tagline: string;
  bio: string;
  work: string;
  /** The conversation with a match. */
  convId?: number;
}

/** How many people stand in each of the viewer's lists. */
export interface VovovoCounts {
  curtidas: number;
  flechadas: number;
  matches: number;
}

export interface VovovoDeck {
  meuPerfil: VovovoPerfil | null;
  minhasFotos: VovovoFoto[];
  counts: VovovoCounts;
  cards: VovovoCard[];
  /** How many people the filters leave, on all pages; `MAX_COUNTED` for that many or more. */
  total: number;
  /** Names the page after these cards; null at the end. */
  next: string | null;
}

/** Nobody stands in two of the lists. */
export interface VovovoInteracoes {
  matches: VovovoCard[];
  flechadasRecebidas: VovovoCard[];
  curtidasRecebidas: VovovoCard[];
  counts: VovovoCounts;
}

export interface VovovoPerfilReply {
  profile: VovovoPerfil | null;
  photos: VovovoFoto[];
  counts: VovovoCounts;
}

/** The answer to a like or an arrow: both are taken back by the second one. */
export interface VovovoLikeResult {
  /** The like was taken back. */
  removida?: boolean;
  /** A like after an arrow says nothing new. */
  jaFlechado?: boolean;
  /** The arrow was taken back, and the match with it. */
  desfeito?: boolean;
  matched?: boolean;
  match?: { name: string; picture: string | null };
}
