import { must } from '../../shell/dom/query';
import { put } from '../../shell/html';
import markup from './view.html';
import './events.css';

/** The events' section. Importing it fills it, so its elements can be looked up when a module loads. */
export const view = must('#view-eventos');
put(view, markup);
