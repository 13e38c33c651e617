import { must } from '../../shell/dom/query';
import { put } from '../../shell/html';
import markup from './settings.html';
import './settings.css';

/** The settings, whose cards the other files bring to life. */
export const view = must('#view-config');
put(view, markup);

export const part = <E extends HTMLElement = HTMLElement>(id: string) => must<E>(`#${id}`, view);
