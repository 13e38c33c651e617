import { must } from '../../../shell/dom/query';
import { put } from '../../../shell/html';
import { view } from '../request/view';
import markup from './tracking.html';
import './tracking.css';

export const form = must('#ride-booking-panel', view);
/** The panel that follows a ride. Importing it fills it. */
export const panel = must('#ride-tracking-panel', view);
put(panel, markup);

export const isOnScreen = () => !view.hidden;

/** One element of the panel. */
export const part = <E extends HTMLElement = HTMLElement>(id: string) => must<E>(`#${id}`, view);

/** Writes texts by the ids of their elements. Equal ones are left alone, so that nothing is announced twice. */
export function write(texts: Record<string, string | number>) {
  for (const [id, text] of Object.entries(texts)) {
    const element = part(id);
    if (element.textContent !== String(text)) element.textContent = String(text);
  }
}

/** Shows and hides elements by their ids. */
export function show(visible: Record<string, boolean>) {
  for (const [id, isVisible] of Object.entries(visible)) part(id).hidden = !isVisible;
}

/** Writes the badge over the map. Its dot pulses only while the map shows what happens now. */
export function writeBadge(text: string, isLive: boolean) {
  write({ 'ride-map-badge-text': text });
  show({ 'ride-map-dot': isLive });
}
