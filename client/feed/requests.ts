import { $, fmtTime } from '../shell/helpers';
import { html, put } from '../shell/html';
import { icon } from '../shell/icon';
import { api } from '../shell/request';
import { guard } from '../shell/router';
import { state } from '../shell/state';
import { irParaMural } from './board';
import { MURAL } from './kinds';
import type { FeedPage, Post } from './post';

/** The boxes of the market and of the professionals, each with its list and a button that shows all requests. */
const BOXES = ['feira-pedidos', 'pros-pedidos'];
const MOST = 4;
const EXCERPT = 140;

let asked = 0;

/** Shows what the city is looking for, on the screens of those who may have it. */
export async function carregarPedidosDaCidade() {
  const mine = ++asked;
  const page = await api<FeedPage>(`/api/feed?city=${encodeURIComponent(state.city)}&kind=procura&limit=${MOST}`).catch(() => null);
  if (mine !== asked) return;
  const open = page?.posts?.filter((post) => !post.resolved_at) ?? [];
  for (const name of BOXES) {
    const [box, list, all] = [name, `${name}-list`, `${name}-todos`].map((id) => $(`#${id}`));
    if (!box || !list) continue;
    box.hidden = !open.length;
    put(list, html`${open.map(request)}`);
    if (all) all.onclick = () => guard(() => irParaMural('procura'));
  }
}

const request = ({ id, kind, neighborhood, body, author_name, created_at }: Post) => html`
  <a class="row" href="/post/${id}" data-pedido="${id}">
    <span class="grow">
      <span class="meta">${icon('search', 'small')} ${MURAL[kind]?.rotulo ?? 'Pedido'}${neighborhood && ` · ${neighborhood}`}</span>
      <span>${[...body].slice(0, EXCERPT).join('')}</span>
      <span class="meta"><bdi>${author_name}</bdi> · ${fmtTime(created_at)}</span>
    </span>
  </a>`;
