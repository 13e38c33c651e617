import { must } from '../../../../shell/dom/query';
import { put } from '../../../../shell/html';
import markup from './tracking.html';
import '../../page.css';
import './tracking.css';

/** The section that follows an order. Importing it fills it. */
export const view = must('#view-pedido');
put(view, markup);

export const panel = must('#order-tracking-panel', view);

/** A place of the panel, by the end of its id. */
export const part = <E extends HTMLElement = HTMLElement>(name: string) => must<E>(`#order-${name}`, view);
