import { commentParts, type LoadedComments } from '../../feed';
import type { Comment, CommentsOfPost } from '../../feed/records';
import { abrirMidiaPop } from '../../publish';
import { abrirModalCadastro, showSignInHint } from '../../shell/account/guest';
import { keepDraft } from '../../shell/device/draft';
import { $, must } from '../../shell/dom/query';
import { redraw } from '../../shell/dom/redraw';
import { element, html } from '../../shell/html';
import { latest } from '../../shell/net/latest';
import { failureText, get, post, showError } from '../../shell/request';
import { showSheet } from '../../shell/sheet';
import { state } from '../../shell/state';
import { announce } from '../../shell/toast';
import { face } from '../../shell/ui/avatar';
import { withBusyButton } from '../../shell/ui/busy-button';
import { icon } from '../../shell/ui/icon';
import { emptyBlock } from '../../shell/ui/list';
import { retryBlock } from '../../shell/ui/retry';
import { onSubmit } from '../../shell/ui/submit';
import { clipOf, showReelCount } from '../card';
import './comments.css';

const PLACEHOLDER = 'Adicione um comentário…';

const markup = () => html`
  <dialog class="sheet" id="reel-comments" closedby="any" aria-label="Comentários do vídeo">
    <div class="sheet-head"><h2 id="rc-count" aria-live="polite">Comentários</h2><button class="icon-btn" id="rc-close" aria-label="Fechar">${icon('x')}</button></div>
    <div id="rc-list"><p class="loading">Carregando comentários…</p></div>
    <p id="rc-reply-chip" hidden><span class="meta cut" id="rc-reply-txt"></span><button class="icon-btn" id="rc-reply-cancel" aria-label="Cancelar resposta">${icon('x', 'small')}</button></p>
    ${
      state.user
        ? html`
          <form class="write" id="rc-form">
            <span class="avatar small" id="rc-me">${face(state.user.name || 'Você', state.user.picture, 32)}</span>
            <input id="rc-input" maxlength="1000" enterkeyhint="send" autocomplete="off" placeholder="${PLACEHOLDER}" aria-label="Seu comentário">
            <button class="icon-btn" type="button" id="rc-sticker-btn" aria-label="Figurinha">😀</button>
            <button class="icon-btn filled" aria-label="Enviar comentário">${icon('send')}</button>
          </form>`
        : html`<button class="btn wide" id="rc-entrar">Entre para comentar</button>`
    }
  </dialog>`;

let sheet: HTMLDialogElement | undefined;

/** Opens the comments of a clip over it. */
export async function openReelComments(postId: number) {
  // Closed over a comment that is still on its way: another sheet would offer its text again.
  if (sheet?.dataset.clip === String(postId) && $('#rc-form [aria-busy]', sheet)) return showSheet(sheet);
  sheet?.remove();
  const dialog = element<HTMLDialogElement>(markup());
  dialog.dataset.clip = String(postId);
  sheet = dialog;
  const list = must('#rc-list', dialog);
  const nextLoad = latest();
  /** Here once the list has been loaded. */
  let parts: Awaited<ReturnType<typeof commentParts>> | undefined;
  const loaded: LoadedComments = {};
  let total = 0;
  /** The comment that is being answered. */
  let rcRespondendo: Comment | undefined;

  /** Ends at the newest comment, or at the one that was just `sent`. */
  async function loadReelComments(sent?: Comment) {
    const signal = nextLoad();
    try {
      await loadPage(signal);
      if (sent) scrollTo(sent);
      else list.scrollTop = list.scrollHeight;
    } catch (error) {
      // Comments that are on screen stay there.
      if (!signal.aborted && !loaded.comments) list.replaceChildren(retryBlock(failureText(error), () => loadReelComments()));
    }
  }

  async function loadPage(signal: AbortSignal, query = '') {
    const load = (query: string) => get<CommentsOfPost>(`/api/posts/${postId}/comments${query}`, { signal });
    const [page, loadedParts] = await Promise.all([load(query), commentParts()]);
    [parts, total] = [loadedParts, page.total];
    await parts.addPage(loaded, page, !!query, load);
    draw();
    parts.registrarVisualizacoesComentarios(list, page.comments);
  }

  const scrollTo = ({ id }: Comment) => $(`[data-comment-id="${id}"]`, list)?.scrollIntoView({ block: 'nearest' });

  /** Shows at once what somebody has sent, then what others have written meanwhile. */
  function showSent(comment: Comment) {
    rcCancelarResposta();
    if (loaded.comments) {
      loaded.comments = [...loaded.comments.filter(({ id }) => id !== comment.id), comment];
      draw();
      scrollTo(comment);
    }
    return loadReelComments(comment);
  }

  const item = (comment: Comment) => html`
    <li data-comment-id="${comment.id}"><article class="comment">${parts?.commentContent(comment, { best: false, mayChoose: false })}</article></li>`;

  function draw() {
    const { comments = [], earlier } = loaded;
    const count = earlier ? total : comments.length;
    showCommentCount(postId, count);
    redraw(must('#rc-count', dialog), html`Comentários${count > 0 && ` (${count})`}`);
    const thread = ([root, ...answers]: Comment[]) =>
      root && html`${item(root)}${answers.length > 0 && html`<li><ul class="replies">${answers.map(item)}</ul></li>`}`;
    redraw(
      list,
      comments.length
        ? html`${earlier && html`<button class="btn quiet small wide" data-earlier>Ver comentários anteriores</button>`}<ul class="replies">${threadsOf(comments).map(thread)}</ul>`
        : emptyBlock('Ninguém comentou ainda. Comece a conversa 👋'),
    );
  }

  function rcResponder(comment: Comment) {
    if (!state.user) {
      dialog.close();
      return abrirModalCadastro('comentar');
    }
    rcRespondendo = comment;
    const name = comment.author_name || 'alguém';
    must('#rc-reply-txt', dialog).textContent = `Respondendo a ${name}`;
    must('#rc-reply-chip', dialog).hidden = false;
    const field = must<HTMLInputElement>('#rc-input', dialog);
    field.placeholder = `Responder a ${name}…`;
    field.focus();
  }

  function rcCancelarResposta() {
    rcRespondendo = undefined;
    must('#rc-reply-chip', dialog).hidden = true;
    must<HTMLInputElement>('#rc-input', dialog).placeholder = PLACEHOLDER;
  }

  list.addEventListener('click', async ({ target }) => {
    const more = (target as Element).closest<HTMLButtonElement>('[data-earlier]');
    if (more) return withBusyButton(more, () => loadPage(nextLoad(), `?cursor=${loaded.earlier}`));
    const button = (target as Element).closest<HTMLButtonElement>('[data-on-comment]');
    const id = Number(button?.closest<HTMLElement>('[data-comment-id]')?.dataset.commentId);
    const comment = loaded.comments?.find((one) => one.id === id);
    const action = button?.dataset.onComment ?? '';
    if (!button || !comment) return;
    if (action === 'reply') return rcResponder(comment);
    if (action === 'sticker') dialog.close(); // another sheet follows
    try {
      await parts?.commentActions.get(action)?.({ comment, button, post: { id: postId, best_comment_id: null }, redraw: draw });
    } catch (error) {
      showError(error);
    }
  });

  const form = $<HTMLFormElement>('#rc-form', dialog);
  if (form) {
    listenForSending(form, {
      postId,
      parentId: () => rcRespondendo?.id,
      onSent: showSent,
    });
  }
  must('#rc-reply-cancel', dialog).addEventListener('click', rcCancelarResposta);
  must('#rc-close', dialog).addEventListener('click', fecharComentariosReel);
  $('#rc-entrar', dialog)?.addEventListener('click', () => {
    dialog.close();
    void abrirModalCadastro('comentar');
  });
  dialog.addEventListener('close', () => nextLoad()); // aborts what is loading
  document.body.append(dialog);
  showSheet(dialog);
  await loadReelComments();
}

const fecharComentariosReel = () => sheet?.close();

/** Comments with all that answers them, however deeply, the oldest first. One whose parent is gone stands for itself. */
function threadsOf(comments: Comment[]) {
  const threads = new Map<number, Comment[]>();
  for (const comment of [...comments].sort((one, other) => one.id - other.id)) {
    const thread = threads.get(comment.parent_id ?? 0) ?? [];
    thread.push(comment);
    threads.set(comment.id, thread);
  }
  return [...new Set(threads.values())];
}

interface Sending {
  postId: number;
  parentId(): number | undefined;
  onSent(comment: Comment): unknown;
}

/** Sends what is written and the sticker that was chosen. After a failure both are still there. */
function listenForSending(form: HTMLFormElement, { postId, parentId, onSent }: Sending) {
  const field = must<HTMLInputElement>('#rc-input', form);
  const stickerButton = must('#rc-sticker-btn', form);
  const draft = keepDraft(field, `comment-${postId}`);
  let rcStickerPendente: string | null = null;

  stickerButton.addEventListener('click', () =>
    abrirMidiaPop(stickerButton, {
      aba: 'minhas',
      onFigurinha(key) {
        rcStickerPendente = key;
        field.placeholder = 'Figurinha selecionada — toque em enviar';
        field.focus();
      },
    }),
  );

  onSubmit(form, async () => {
    if (!state.user) return showSignInHint();
    const body = field.value.trim();
    if (!body && !rcStickerPendente) return field.focus();
    field.readOnly = true; // what somebody typed now would be dropped with the rest
    const content = { body, parentId: parentId() ?? null, sticker: rcStickerPendente };
    const sent = post<{ comment: Comment }>(`/api/posts/${postId}/comments`, content, { key: draft.key });
    const { comment } = await sent.finally(() => (field.readOnly = false));
    rcStickerPendente = null;
    draft.drop();
    announce('Comentário enviado.');
    void onSent(comment);
  });
}

function showCommentCount(postId: number, count: number) {
  for (const slide of document.querySelectorAll(`.reel[data-id="${postId}"]`)) {
    Object.assign(clipOf(slide) ?? {}, { comments: count });
    showReelCount(slide, 'comment', count);
  }
}
