import { must } from '../../shell/dom/query';
import { put } from '../../shell/html';
import markup from './browse.html';
import './browse.css';

/** The market's section. Importing it fills it, so its elements can be looked up when a module loads. */
export const view = must('#view-feira');
put(view, markup);
