import { must } from '../../../shell/dom/query';
import { put } from '../../../shell/html';
import markup from './lists.html';
import '../../chat/panes.css';
import '../rooms.css';
import './lists.css';

/** The section of the lists. Importing it fills it, so its elements can be looked up when a module loads. */
export const view = must('#view-grupos');
put(view, markup);
