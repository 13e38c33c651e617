import { must } from '../../shell/dom/query';
import { put } from '../../shell/html';
import markup from './screen.html';
import './screen.css';

/** The section of the profile. Importing it fills it, so its elements can be looked up when a module loads. */
export const view = must('#view-perfil');
put(view, markup);
