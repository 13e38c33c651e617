/** The programme's shape: 16:9 or 9:16. */
export type Formato = 'horizontal' | 'vertical';

export interface MembroEstudio {
  sub: string;
  nome: string;
  /** The one who directs, or a camera. */
  papel: 'diretor' | 'fonte';
  /** When a camera's page entered: a page that was loaded anew needs a new connection. */
  entrou?: number;
}

/** A studio's room. */
export interface SalaEstudio {
  /** Six characters, A–Z and 0–9. */
  codigo: string;
  titulo: string;
  formato: Formato;
  /** The cursor from which a new member polls. */
  seq: number;
  membros: MembroEstudio[];
  /** Whom the director last put on the stage. */
  corte: string | null;
  gravando: boolean;
}

/** An answer names the connection of its offer: one that comes late must not reach the next connection. */
type DescricaoEstudio = RTCSessionDescriptionInit & { conexao?: string };

/** What passes between the director and one camera. */
export type SinalEstudio =
  { para: string; tipo: 'oferta' | 'resposta'; dados: DescricaoEstudio } | { para: string; tipo: 'candidato'; dados: RTCIceCandidateInit };

export type EventoEstudio =
  | { tipo: 'oferta' | 'resposta'; de: string; dados: DescricaoEstudio }
  | { tipo: 'candidato'; de: string; dados: RTCIceCandidateInit }
  | { tipo: 'fim'; de: string; dados: { motivo?: string } };

export interface PollEstudio {
  eu: string;
  /** The cursor of the next poll. */
  desde: number;
  sala: SalaEstudio;
  eventos: EventoEstudio[];
}
