import { advertLink } from '../../../common/routes';
import { element, html } from '../../shell/html';
import { api } from '../../shell/request';
import { runIsolated } from '../../shell/router';
import { state } from '../../shell/state';
import { icon } from '../../shell/ui/icon';
import { whenSeen } from '../card/views';
import { inserirVitrineEcoNoFeed } from '../guest';
import type { Boost, FeedPage } from '../records';
import { addUnseen } from './insert';
import { montarFaixaEcossistema } from './strip';

/** What a first page has besides its posts. `isOpen` tells whether that page is still the one on screen. */
export function addExtras(list: HTMLElement, { casa, grupos }: FeedPage, isOpen: () => boolean) {
  if (state.feedScope !== 'seguindo') runIsolated(() => montarFaixaEcossistema(grupos));
  if (casa) inserirCasaDaCasa(list, casa);
  if (!state.user) runIsolated(() => inserirVitrineEcoNoFeed(list));
  runIsolated(() => addBoosts(list, isOpen));
}

const PLACES: Record<string, (ref: string) => string> = {
  professional: (ref) => `/loja/${ref}`,
  market: (ref) => `/anuncio/${ref}`,
  event: () => '/eventos',
};

async function addBoosts(list: HTMLElement, isOpen: () => boolean) {
  const { boosts } = await api<{ boosts: Boost[] }>('/api/boosts/active');
  if (!isOpen()) return;
  for (const { id, kind, ref_id, views, target_views, title } of boosts) {
    const card = element(html`
      <article class="post">
        <div class="card promo">
          <p class="meta"><span class="tag">📣 IMPULSIONADO</span> ${views || 0}/${target_views} visualizações</p>
          <h2>${title || 'Destaque'}</h2>
          <a class="btn quiet" href="${PLACES[kind]?.(encodeURIComponent(ref_id)) ?? '/'}">Ver mais</a>
        </div>
      </article>`);
    addUnseen(list, card);
    whenSeen(card, () => api(`/api/boosts/${id}/view`, { method: 'POST' }).catch(() => {})); // it may have ended meanwhile
  }
}

const HIDDEN = 'vorale.casasOcultas';

/** The promotions that were closed, each with its day. */
function readHidden(): Record<string, 1> {
  try {
    return JSON.parse(localStorage.getItem(HIDDEN) ?? '{}') ?? {};
  } catch {
    return {};
  }
}

/** Places what the house itself has to say, unless it was closed today. */
export function inserirCasaDaCasa(list: HTMLElement, { id, titulo, texto, href, cta, icone, kicker }: NonNullable<FeedPage['casa']>) {
  const key = `${id}:${new Date().toISOString().slice(0, 10)}`;
  if (!id || readHidden()[key]) return;
  const card = element(html`
    <article class="post" aria-label="Da casa: ${titulo}">
      <div class="card promo">
        <button class="icon-btn" aria-label="Não mostrar hoje">${icon('x')}</button>
        <p class="meta">${icone || '✦'} ${kicker || 'Da casa'} · da Voralê pra você</p>
        <h2>${titulo}</h2>
        <p>${texto}</p>
        <div class="actions">${advertLink(href) && html`<a class="btn quiet" href="${advertLink(href)}">${cta || 'Conhecer'}</a>`}<button class="btn quiet">Depois</button></div>
      </div>
    </article>`);
  card.addEventListener('click', ({ target }) => {
    if (!(target as Element).closest('button')) return;
    localStorage.setItem(HIDDEN, JSON.stringify({ ...readHidden(), [key]: 1 }));
    card.remove();
  });
  addUnseen(list, card, 3);
}
