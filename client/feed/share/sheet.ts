import { fmtTime } from '../../../common/dates';
import { showSignInHint } from '../../shell/account/guest';
import { type Draft, keepDraft } from '../../shell/device/draft';
import { copyText, offerSystemShare } from '../../shell/device/share';
import { $ } from '../../shell/dom/query';
import { midiaUrl } from '../../shell/format';
import { element, html, type Markup } from '../../shell/html';
import { api } from '../../shell/request';
import { showSheet } from '../../shell/sheet';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { gerarAvatar } from '../../shell/ui/avatar';
import { withBusyButton } from '../../shell/ui/busy-button';
import { icon } from '../../shell/ui/icon';
import { cityName } from '../cities/name';
import { loadFeed } from '../list';
import { sensivelEscondido } from '../media/sensitive';
import type { Post, SharedPost } from '../records';
import { carregarDestinosCompartilhar, destinations, enviarCompartilhamentoDestino } from './destinations';
import { CONVITE_PAPO, excerpt, linkDoPost, networkLinks } from './links';
import './share.css';

/** What can be shared with the sheet. */
interface Shared {
  title: string;
  /** The post that people can publish as their own; none for what is no post. */
  postId: number | null;
  url: string;
  /** Goes before the link into a conversation or a group. */
  message: string;
  /** Goes before the link to other networks. */
  outside: string;
  preview: Markup;
}

/** The link in the open sheet. */
let compartilharUrl = '';

let sheet: HTMLDialogElement | undefined;

const row = (act: string, symbol: string, name: string, detail: string) => html`
  <button class="row" data-share="${act}">${icon(symbol)}<span class="grow"><span class="name">${name}</span><span class="meta">${detail}</span></span></button>`;

const content = ({ title, url, outside, preview }: Shared) => html`
  <dialog class="sheet" id="share-sheet" closedby="any" aria-labelledby="share-title">
    <div class="sheet-head"><h2 id="share-title">${title}</h2><button class="icon-btn" data-share="close" aria-label="Fechar">${icon('x')}</button></div>
    ${row('profile', 'repeat-2', 'Compartilhar no meu perfil', 'Aparece como se você tivesse postado')}
    ${row('copy', 'link', 'Copiar link', 'Para colar onde quiser')}
    <p class="meta" id="share-where">Enviar para outra rede:</p>
    <div class="strip" role="group" aria-labelledby="share-where">
      ${networkLinks(outside, url).map(({ name, address }) => html`<a class="chip" href="${address}" target="_blank" rel="noopener">${name}</a>`)}
      <button class="chip" data-share="more">Mais…</button>
    </div>
    ${destinations}
    <a class="row" href="/profissionais">${icon('briefcase')}<span class="grow"><span class="name">Divulgar meus serviços</span><span class="meta">Abrir Profissionais & Empresas</span></span></a>
    <p class="or">ou compartilhe comentando</p>
    <p class="field"><textarea aria-label="Seu comentário" maxlength="2000" placeholder="Elogie, critique ou chame atenção para algo desta publicação…"></textarea></p>
    <div class="card">${preview}</div>
    <div class="actions"><button class="btn" data-share="comment">Compartilhar</button><button class="btn quiet" data-share="cancel">Cancelar</button></div>
  </dialog>`;

/** Opens the sheet over the page. */
export function openShareSheet(shared: Shared) {
  sheet?.remove();
  const mine = element<HTMLDialogElement>(content(shared));
  sheet = mine;
  compartilharUrl = shared.url;
  const comment = $<HTMLTextAreaElement>('textarea', mine) as HTMLTextAreaElement;
  const draft = keepDraft(comment, `share-${shared.postId}`);

  async function sendTo(kind: 'dm' | 'grupo') {
    if (!(await enviarCompartilhamentoDestino(kind, mine, textoCompartilhar(shared, comment.value.trim())))) return;
    draft.drop();
    mine.close();
  }

  const acts: Record<string, (button: HTMLButtonElement) => unknown> = {
    profile: (button) => withBusyButton(button, () => publish(shared, mine)),
    comment: (button) => withBusyButton(button, () => publish(shared, mine, draft, comment.value)),
    dm: (button) => withBusyButton(button, () => sendTo('dm')),
    grupo: (button) => withBusyButton(button, () => sendTo('grupo')),
    copy: copiarLinkDoPost,
    more: compartilharNativo,
    close: fecharCompartilhar,
    cancel() {
      draft.drop();
      fecharCompartilhar();
    },
  };
  mine.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLButtonElement>('[data-share]');
    if (button) acts[button.dataset.share ?? '']?.(button);
  });
  document.body.append(mine);
  showSheet(mine);
  carregarDestinosCompartilhar(mine);
  return comment;
}

export const fecharCompartilhar = () => sheet?.close();

const textoCompartilhar = ({ message, url }: Shared, comment: string) => (comment ? `${comment} ${url}` : `${message}: ${url}`);

/** Publishes the post as the person's own, with a comment on it or without. */
async function publish({ postId }: Shared, mine: HTMLDialogElement, draft?: Draft, body?: string) {
  if (!postId) return;
  const reply = await api('/api/posts', { method: 'POST', body: JSON.stringify({ body, repostOf: postId }), key: draft?.key });
  if (reply.unauthorized) return showSignInHint();
  draft?.drop();
  mine.close();
  // A share with a comment is seen in the feed; behind other views somebody has to say that it is there.
  if (!draft || state.view !== 'plaza') avisoRapido('Compartilhado no seu perfil ✓');
  recarregarAposCompartilhar();
}

/** Draws the list on screen again, with the new share at its top. Behind another view the list stays as the reader left it. */
export function recarregarAposCompartilhar() {
  if (state.view === 'perfil') window.loadProfilePosts?.(true);
  else if (state.view === 'plaza') void loadFeed(true);
}

async function copiarLinkDoPost() {
  avisoRapido((await copyText(compartilharUrl)) ? 'Link copiado ✓' : 'Não foi possível copiar o link.');
}

async function compartilharNativo() {
  const text = `Veja esta publicação na Voralê — ${CONVITE_PAPO}`;
  if ((await offerSystemShare({ title: 'Voralê', text, url: compartilharUrl })) !== 'shared') await copiarLinkDoPost();
}

/** Opens the sheet for the post of a card. Whoever published first gets the credit. */
export function abrirCompartilhar(card: HTMLElement) {
  const post = state.postsById.get(Number(card.dataset.postId));
  if (!post) return;
  const shared = post.original ?? post;
  const said = excerpt(shared.body, 120);
  const comment = openShareSheet({
    title: 'Compartilhar publicação',
    postId: shared.id,
    url: linkDoPost(shared.id),
    message: 'Olha esta publicação na Voralê',
    outside: `${said ? `${said} — ${shared.author_name || 'Voralê'}` : 'Veja esta publicação na Voralê'} — ${CONVITE_PAPO}`,
    preview: postPreview(shared),
  });
  window.setTimeout(() => comment.focus({ preventScroll: true }), 60);
}

function postPreview(post: Post | SharedPost) {
  const { author_name, author_picture, author_username, city, created_at, body, media_type, image_r2_key: key } = post;
  const photo = key && media_type !== 'video' && media_type !== 'audio' && !sensivelEscondido(post);
  return html`
    <p class="row">
      <span class="avatar small"><img src="${author_picture || gerarAvatar(author_name)}" alt="" width="32" height="32"></span>
      <span class="grow"><span class="cut"><b class="name"><bdi>${author_name || 'Alguém'}</bdi></b> <span class="meta">${author_username && `@${author_username}`}</span></span><span class="meta">${cityName(city)} · ${fmtTime(created_at)}</span></span>
    </p>
    ${body && html`<p class="post-text">${body}</p>`}
    ${photo && html`<img src="${midiaUrl(key)}" alt="" width="840" height="630">`}`;
}

/** Opens the sheet for a sticker that somebody sent in a comment. */
export async function compartilharFigurinha({ stickerKey, postId, autor }: { stickerKey: string; postId: number | null; autor: string }) {
  const { urlFigurinha } = await import('../../publish');
  openShareSheet({
    title: 'Compartilhar figurinha',
    postId,
    url: postId ? linkDoPost(postId) : `${location.origin}/`,
    message: 'Olha essa figurinha na Voralê',
    outside: `Olha essa figurinha${autor && ` de ${autor}`} na Voralê`,
    preview: html`<p>Figurinha de <bdi>${autor || 'alguém'}</bdi></p><img class="sticker" src="${urlFigurinha(stickerKey)}" alt="Figurinha" width="128" height="128">`,
  });
}
