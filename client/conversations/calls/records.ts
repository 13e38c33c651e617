/** How far a call has come: it rings, goes on, was answered and is over, was not answered, or was refused. */
export type EstadoChamada = 'chamando' | 'ativa' | 'encerrada' | 'perdida' | 'recusada';

/** A call in the lists of one of its two people. Times are milliseconds since 1970. */
export interface Chamada {
  id: string;
  estado: EstadoChamada;
  /** Whether the reader placed it. */
  enviada: boolean;
  outro_sub: string;
  outro_nome: string;
  outro_picture: string | null;
  criada_em: number;
  atendida_em: number | null;
  fim_em: number | null;
  conv_id: number;
}

/** One call as one of its people asks for it: the name and the picture are the other's. */
export interface ChamadaVoz {
  id: string;
  de: string;
  para: string;
  nome: string;
  picture: string | null;
  estado: EstadoChamada;
}

export type PapelVoz = 'admin' | 'moderador' | 'membro';

/** Somebody in a group's voice room. */
export interface ParticipanteVoz {
  sub: string;
  nome: string;
  papel: PapelVoz;
  falando: boolean;
  /** Waits for the floor, and since when. */
  pediu: boolean;
  pediuEm: number | null;
  /** Names this stay: whoever enters again, or on another device, has a new one. */
  entrouEm: number;
}

export interface EstadoSala {
  participantes: ParticipanteVoz[];
  /** How many may speak at once. */
  limite: number;
  /** Grows with each change: an older state that arrives late says nothing. */
  versao: number;
}

/** What two browsers tell each other about their connection. */
export type DadosConexao = RTCSessionDescriptionInit | RTCIceCandidateInit;

/** What the pages of one person hear about a call. */
export type EventoChamada = { chamada: string; de: string } & (
  | { tipo: 'chamada'; para: string; nome: string; picture: string | null }
  /** "atendida" goes to whoever was called: the devices that did not answer fall silent. */
  | { tipo: 'aceita' | 'atendida' | 'recusada' | 'encerrada' | 'perdida' }
  | { tipo: 'oferta' | 'resposta' | 'ice'; dados: DadosConexao }
);

/** The same about the voice room of a group. */
export type EventoSala = { sala: number; de: string } & (
  | { tipo: 'oferta' | 'resposta' | 'ice'; dados: DadosConexao }
  | { tipo: 'estado' | 'entrou' | 'saiu'; estado: EstadoSala }
);

export type EventoVoz = EventoChamada | EventoSala;
