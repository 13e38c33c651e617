import type { Evento } from '../records';

type EventoDoOrganizador = Pick<Evento, 'id' | 'title' | 'starts_at' | 'place' | 'cancelled' | 'ticket_enabled' | 'checkins'>;

/** Somebody who organises events, and everything that they have organised. */
export interface PaginaDoOrganizador {
  organizador: { name: string; username: string; picture: string | null; city: string; about: string; selo: boolean };
  /** The next one first. */
  proximos: EventoDoOrganizador[];
  /** The last one first. */
  passados: EventoDoOrganizador[];
  total_presencas: number;
}
