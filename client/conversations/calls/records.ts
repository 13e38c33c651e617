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
  outro_username: string;
  outro_picture: string | null;
  criada_em: number;
  atendida_em: number | null;
  fim_em: number | null;
  conv_id: number;
}

/** One call as one of its people asks for it: the name, the handle and the picture are the other's. */
export interface ChamadaVoz {
  id: string;
  de: string;
  para: string;
  nome: string;
  username: string;
  picture: string | null;
  estado: EstadoChamada;
}

export type PapelVoz = 'admin' | 'moderador' | 'membro';

/** Somebody in a group's voice room. */
export interface ParticipanteVoz {
  sub: string;
  nome: string;
  picture: string | null;
  papel: PapelVoz;
  falando: boolean;
  /** Waits for the floor, and since when. */
  pediu: boolean;
  pediuEm: number | null;
  /** Identifies this stay: entering again, or on another device, gives a new one. */
  entrouEm: number;
  /** One of the two has blocked the other: whoever moderates sees them all the same, and there is no connection. */
  semSom?: true;
}

export interface EstadoSala {
  participantes: ParticipanteVoz[];
  /** How many may speak at once. */
  limite: number;
  /** Grows with each change: an older state that arrives late is ignored. */
  versao: number;
}

/** The steps that the server relays between two browsers. */
type PassoConexao = 'oferta' | 'resposta' | 'ice';

/** A session description or an ICE candidate, as the peer connection made it. */
export type DadosConexao = RTCSessionDescriptionInit | RTCIceCandidateInit;

interface SinalLigacao {
  tipo: 'ligacao';
  acao: 'ligar' | 'aceitar' | 'recusar' | 'cancelar' | 'encerrar' | PassoConexao;
  id?: string;
  para?: string;
  dados?: DadosConexao;
}

export interface SinalSala {
  tipo: 'sala';
  grupo: number;
  acao: 'entrar' | 'sair' | 'pedir' | 'falar' | 'liberar' | 'papel' | 'limite' | PassoConexao;
  alvo?: string;
  ativo?: boolean;
  permitir?: boolean;
  papel?: 'moderador' | 'membro';
  valor?: number;
  /** With "sair": the stay that ends. */
  entrouEm?: number;
  dados?: DadosConexao;
}

/** What a page sends about a call or a voice room. */
export type SinalVoz = SinalLigacao | SinalSala;

/** What every page of a person is sent about a call. */
export type EventoChamada = { chamada: string; de: string } & (
  | { tipo: 'chamada'; para: string; nome: string; picture: string | null }
  /** "atendida" goes to the callee, so that the devices that did not answer stop ringing. */
  | { tipo: 'aceita' | 'atendida' | 'recusada' | 'encerrada' | 'perdida' }
  | { tipo: PassoConexao; dados: DadosConexao }
);

/** What they are sent about a group's voice room. */
export type EventoSala = { sala: number; de: string } & (
  | { tipo: PassoConexao; dados: DadosConexao }
  | { tipo: 'estado' | 'entrou' | 'saiu'; estado: EstadoSala }
);

export type EventoVoz = EventoChamada | EventoSala;
