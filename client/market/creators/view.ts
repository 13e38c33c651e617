import { must } from '../../shell/dom/query';
import { put } from '../../shell/html';
import markup from './view.html';
import './creators.css';

/** The section of the marketplace. Importing it fills it. */
export const view = must('#view-vezoruvaveru');
put(view, markup);
