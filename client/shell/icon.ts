import { html } from './html';

/** An icon of the sprite, by its name without "i-". It says nothing to a screen reader: the control around it does. */
export const icon = (name: string, look = '') => html`<svg class="icon ${look}" aria-hidden="true"><use href="#i-${name}"/></svg>`;

export const seal = html`<svg class="seal" role="img" aria-label="Verificado"><use href="#i-badge-check"/></svg>`;
