import { must } from '../../../shell/dom/query';
import { put } from '../../../shell/html';
import { setActiveNav } from '../../../shell/router';
import markup from './home.html';
import '../../../shell/styles/heart.css';
import '../page.css';
import './home.css';

/** The section of the service's home. Importing it fills it, so its elements can be looked up when a module loads. */
export const view = must('#view-trazi');
put(view, markup);
setActiveNav('/trazi'); // the router marked the bars before this one was there
