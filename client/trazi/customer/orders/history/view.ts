import { must } from '../../../../shell/dom/query';
import { put } from '../../../../shell/html';
import markup from './history.html';
import '../../page.css';
import './history.css';

/** The section of the history. Importing it fills it. */
export const view = must('#view-pedidos');
put(view, markup);
