import { html, type Markup, ownMarkup } from '../html';

const shapes = new Map<string, Markup>();

/**
 * An icon of the sprite, by its name without "i-". It says nothing to a screen reader: the control around it does. Give a
 * `label` where a number stands beside it, which the control's own label would hide.
 */
export function icon(name: string, look = '', label = '') {
  // A copy of its lines costs a scrolling list much less than a `use`, which is for icons that have not arrived yet.
  const symbol = !shapes.has(name) && globalThis.document?.getElementById(`i-${name}`);
  if (symbol) shapes.set(name, ownMarkup(symbol.innerHTML));
  return html`<svg class="icon ${look}" viewBox="0 0 24 24" ${label ? html`role="img" aria-label="${label}"` : html`aria-hidden="true"`}>${shapes.get(name) ?? html`<use href="#i-${name}"/>`}</svg>`;
}

/** The mark after a name: a verified person, somebody who sells a lot, somebody who brought friends. */
export function badgeIco(badge: string | null | undefined) {
  if (badge === 'azul')
    return html`<span class="badge" role="img" title="Verificado Oficial Voralê" aria-label="Verificado"><svg class="seal" aria-hidden="true"><use href="#i-badge-check"/></svg></span>`;
  if (badge === 'douro') return html`<span class="badge" role="img" title="Vendedor ativo da Feira">${icon('star', 'small')}</span>`;
  return (
    badge === 'embaixador' &&
    html`<span class="badge" role="img" title="Embaixador da Cidade (3+ amigos convidados)" aria-label="Embaixador">🏅</span>`
  );
}
