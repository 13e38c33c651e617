import { must } from '../../../shell/dom/query';
import { put } from '../../../shell/html';
import markup from './view.html';
import '../page.css';
import './view.css';

/** The ride's section: the map, the form that asks for a ride, and the panel that follows one. Importing it fills it. */
export const view = must('#view-corrida');
put(view, markup);
