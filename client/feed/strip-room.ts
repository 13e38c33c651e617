import { html } from '../shell/html';

export const FOLDED = 'vorale_praca_eco_recolhido';
export const isFolded = () => localStorage.getItem(FOLDED) === '1';

/** Keeps the place of the strip above the posts, which comes a moment after them. */
export const stripRoom = () => html`<section class="eco ${isFolded() && 'folded'}"></section>`;
