import type { Evento } from '../records';

/** Opens the organiser's sheet about the tickets of an event. */
export const openTicketPanel = async (event: Pick<Evento, 'id' | 'title'>) => (await import('./panel')).gerenciarIngressosEvento(event);
