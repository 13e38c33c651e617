import type { EventOrganizer } from '../organizer-line';
import type { Evento } from '../records';

export type TicketStatus = 'issued' | 'used' | 'cancelled' | 'refunded';

/** A ticket as everybody who has its code sees it. */
export interface Ingresso {
  code: string;
  status: TicketStatus;
  /** How many people it lets in, and how many are in already. */
  seats: number;
  used_count: number;
  buyer_name: string;
  /** The name of its batch; empty without one. */
  tier: string;
  /** As the organiser typed it: "R$ 80". */
  price: string;
  issued_at: number;
  used_at: number | null;
  /** Whether somebody has saved it in an account, and whether that is the viewer's. */
  claimed: boolean;
  mine: boolean;
}

/** The page of a ticket. */
export interface TicketPage {
  ticket: Ingresso;
  evento: Pick<Evento, 'title' | 'kind' | 'starts_at' | 'place' | 'city' | 'description'> & {
    cancelled: boolean;
    valid_from: number;
    valid_until: number;
  };
  /** `text` is what the organiser writes on every ticket. */
  visual: { rotating: boolean; color: string; sponsor: string; text: string };
  /** Null once the account is gone. */
  organizador: EventOrganizer | null;
  logado: boolean;
}

/** The part of a rotating code that changes. */
export interface TicketToken {
  rotating: boolean;
  /** The number of the time window that `sig` signs. */
  w: number;
  sig: string;
}

/** What the page at the door shows of its event. */
export interface DoorInfo {
  title: string;
  /** Who stands there; empty for the organiser. */
  operador: string;
  cancelled: boolean;
  /** People who are in, and places on tickets that still count. */
  entradas: number;
  total: number;
  /** Whether each reading by camera carries a photo of the person. */
  photo: boolean;
}

/** What the door sends for one reading. */
export interface RedeemRequest {
  doorKey: string;
  staffKey: string;
  /** Made with the reading: the server counts it once, however often it arrives. */
  scanId: string;
  scanAt: number;
  w?: number;
  sig?: string;
  /** A JPEG as a data address. */
  photo?: string;
}

/** The answer that lets somebody in. */
export interface Admission {
  ok: true;
  buyer_name: string;
  tier: string;
  code: string;
  /** The places of the ticket, and those left after this entry. */
  total_entradas: number;
  entradas_restantes: number;
  /** Whether this reading had been counted before. */
  replay: boolean;
}

/** A batch of tickets with a price and places of its own. */
export interface Lote {
  id: number;
  name: string;
  price: string;
  /** Places; 0 for no limit. */
  qty: number;
  /** Tickets of it that still count. */
  emitidos: number;
}

/** A ticket in its organiser's list. */
export interface IngressoEmitido extends Omit<Ingresso, 'price' | 'mine'> {
  id: number;
  buyer_phone: string;
  note: string;
  /** The address of its page. */
  url: string;
}

/** A page of them, newest first, and how many there are of each status. */
export interface TicketList {
  tickets: IngressoEmitido[];
  nextCursor: string | null;
  counts: Partial<Record<TicketStatus, number>>;
}

/** The numbers of an event's tickets and doors. */
export interface TicketAnalytics {
  emitidos: number;
  entradas: number;
  presenca_pct: number;
  no_show: number;
  lugares: number;
  cancelados: number;
  reembolsados: number;
  tentativas_duplicadas: number;
  /** From the issue of a ticket to the entry, on average; missing before the first entry. */
  media_minutos?: number;
  por_hora: { hora: number; n: number }[];
  por_lote: { nome: string; emitidos: number; lugares: number; usados: number }[];
  por_operador: { name: string; n: number }[];
}

/** Somebody with a link of their own to the door's page. */
export interface DoorWorker {
  id: number;
  name: string;
  url: string;
}

/** The organiser's own link to the door. */
export interface Door {
  url: string;
  door_token: string;
  rotating: boolean;
  photo: boolean;
}

/** A reading at the door, as the organiser sees it. */
export interface DoorScan {
  code: string;
  nome: string;
  resultado: string;
  operador: string;
  /** It waited on the door's device until there was a network. */
  offline: boolean;
  quando: number;
  /** The address of the photo that was taken with it. */
  foto: string | null;
}
