import { must } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import './seller.css';

/** The section of the panel. Importing it fills it. */
export const view = must('#view-minha-loja');
put(view, html`<div class="paper" id="loja-body"></div>`);
export const body = must('#loja-body', view);
