import { must } from '../../shell/dom/query';
import { put } from '../../shell/html';
import markup from './debates.html';
import './debates.css';

/** The section of the debates. Importing it fills it, so its elements can be looked up when a module loads. */
export const view = must('#view-debate');
put(view, markup);
