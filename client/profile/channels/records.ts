/** A Telegram channel whose posts come into the city's feed. */
export interface DistFonte {
  id: number;
  nome: string;
  /** Without the "@". */
  usuario?: string;
  status: 'pending' | 'active' | 'paused' | 'disconnected';
  /** What the owner publishes in the channel to prove that it is theirs. */
  verificacao?: string;
  publicados: number;
  em_revisao: number;
  config: DistConfig;
  /** The channel's page in the app. */
  perfil?: string;
}

/** What is taken from a channel, and whether it waits for the member's review. */
export interface DistConfig {
  textos: boolean;
  fotos: boolean;
  videos: boolean;
  links: boolean;
  modo: 'auto' | 'review';
}

/** A channel's post that waits for review. */
export interface DistPost {
  id: number;
  /** The channel's title. */
  fonte: string;
  external_date: number;
  imported_at: number;
  text_content: string;
}
