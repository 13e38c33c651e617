import { html } from './html';

/** An icon of the sprite, by its name without "i-". It says nothing to a screen reader: the control around it does. */
export const icon = (name: string, look = '') => html`<svg class="icon ${look}" aria-hidden="true"><use href="#i-${name}"/></svg>`;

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
