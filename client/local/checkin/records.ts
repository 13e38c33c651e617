import type { EventOrganizer } from '../organizer-line';
import type { Evento } from '../records';

/** What stands on the page that opens from the code at an event's door. */
export interface PaginaDeCheckin {
  evento: Pick<Evento, 'title' | 'starts_at' | 'place' | 'description'>;
  organizador?: EventOrganizer;
  total: number;
  /** The organiser has closed it, for good. */
  closed: boolean;
  /** The viewer has confirmed already. */
  ja: boolean;
  logado: boolean;
}

/** What the organiser sees. */
export interface CheckinDoEvento {
  url: string;
  closed: boolean;
  total: number;
  /** The latest first. */
  pessoas: { nome: string; quando: number }[];
}
