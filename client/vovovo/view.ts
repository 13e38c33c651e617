import { must } from '../shell/dom/query';
import { put } from '../shell/html';
import profilePanel from './profile/panel.html';
import markup from './view.html';
import './view.css';

/** The section's view. Importing it fills it. */
export const view = must('#view-vovovo');
put(view, markup);
put(must('#cd-panel-perfil', view), profilePanel);

/** An element of the view, by its id. */
export const el = <E extends HTMLElement = HTMLElement>(id: string) => must<E>(`#${id}`, view);
