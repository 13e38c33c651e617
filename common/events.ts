import { HOUR_MS } from './time';

/** What an event can be, and what people read for each. */
export const EVENT_KIND_LABEL = {
  festa: 'Festa',
  show: 'Show',
  feira: 'Feira',
  esporte: 'Esporte',
  cultura: 'Cultura',
  outro: 'Outro',
};

export type EventKind = keyof typeof EVENT_KIND_LABEL;

export const EVENT_KINDS = Object.keys(EVENT_KIND_LABEL) as [EventKind, ...EventKind[]];

/** Nobody says when an event ends, so it counts as running for this long. */
export const EVENT_DURATION_MS = 4 * HOUR_MS;
