import { must } from '../../shell/dom/query';
import { put } from '../../shell/html';
import markup from './view.html';
import './professionals.css';

/** The directory's section. Importing it fills it, so its elements can be looked up when a module loads. */
export const view = must('#view-profissionais');
put(view, markup);

view.addEventListener('click', ({ target }) => {
  if ((target as Element).closest('[data-close]')) (target as Element).closest('dialog')?.close();
});
