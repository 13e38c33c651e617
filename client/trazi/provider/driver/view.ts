import { must } from '../../../shell/dom/query';
import { put } from '../../../shell/html';
import markup from './view.html';
import '../panels.css';

/** The section of the driver's panel. Importing it fills it. */
export const view = must('#view-motorista');
view.classList.add('paper');
put(view, markup);
