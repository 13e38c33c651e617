import { urlFigurinha } from '../../../common/stickers';
import { showSignInHint } from '../../shell/account/guest';
import { must } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import { del, get, isUnauthorized, refusalText, upload } from '../../shell/request';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { withBusyButton } from '../../shell/ui/busy-button';
import { icon } from '../../shell/ui/icon';
import { retryBlock } from '../../shell/ui/retry';
import type { Sticker, StickerUpload } from '../records';
import type { StickerDetails } from '../stickers';

const INVITATION = 'Entre na sua conta para criar e guardar figurinhas.';

/** The member's stickers, or null when the request failed. Requested once for each opening of the panel. */
let minhas: Promise<Sticker[] | null> | undefined;

export function forgetMyStickers() {
  minhas = undefined;
}

/** Draws the "Minhas" tab into the panel's body. */
export async function renderMinhas(body: HTMLElement, reopen: () => unknown) {
  if (!state.user) return put(body, html`<p class="hint">${INVITATION}</p>`);
  minhas ??= get<{ stickers?: Sticker[] }>('/api/stickers').then(
    ({ stickers }) => stickers ?? [],
    () => null,
  );
  put(body, html`<p class="loading">Carregando suas figurinhas…</p>`);
  const loading = body.firstElementChild;
  const stickers = await minhas;
  if (!loading?.isConnected) return; // another tab is shown by now
  put(
    body,
    html`
      <div class="my-stickers">
        <button class="btn quiet wide" data-create>➕ Criar figurinha com uma imagem ou GIF</button>
        ${stickers && html`<p class="hint">${stickers.length ? 'Toque em uma figurinha para enviar.' : 'Sua caixa ainda está vazia.'}</p>`}
        <ul class="stickers">${stickers?.map(stickerItem)}</ul>
      </div>`,
  );
  const tab = must('.my-stickers', body);
  if (!stickers) {
    forgetMyStickers();
    tab.append(retryBlock('Não deu para carregar suas figurinhas.', () => renderMinhas(body, reopen)));
  }
  tab.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest('button');
    if (button?.hasAttribute('data-create')) void criarFigurinha(body, reopen);
    if (button?.dataset.delete) void deleteSticker(button, () => renderMinhas(body, reopen));
  });
}

const stickerItem = ({ id, key }: Sticker) => html`
  <li>
    <button data-figurinha="${key}" title="Enviar figurinha"><img src="${urlFigurinha(key)}" alt="Figurinha" width="72" height="72" loading="lazy" decoding="async"></button>
    <button class="delete" data-delete="${id}" aria-label="Apagar figurinha" title="Apagar">${icon('x', 'small')}</button>
  </li>`;

function showFailure(error: unknown, otherwise: string) {
  if (isUnauthorized(error)) void showSignInHint(INVITATION);
  else avisoRapido(refusalText(error, otherwise));
}

async function deleteSticker(button: HTMLButtonElement, redraw: () => unknown) {
  if (!confirm('Apagar esta figurinha?')) return;
  const deletedId = button.dataset.delete;
  const remove = async () => {
    await del(`/api/stickers/${deletedId}`);
    minhas = minhas?.then((stickers) => stickers?.filter(({ id }) => String(id) !== deletedId) ?? null);
    if (button.isConnected) await redraw();
  };
  await withBusyButton(button, remove, (error) => showFailure(error, 'Não foi possível apagar.'));
}

/** Opens the sticker editor and uploads its result. The panel is then open again, with the new sticker in it. */
async function criarFigurinha(body: HTMLElement, reopen: () => unknown) {
  if (!state.user) return showSignInHint(INVITATION);
  const editor = await import('../stickers').catch(() => null);
  if (!editor) return avisoRapido('Editor de figurinhas indisponível.');
  body.closest<HTMLElement>('[popover]')?.hidePopover(); // so that the focus goes back to the button that opened the panel
  editor.abrirEditorFigurinha({ onPronto: uploadSticker, onSaved: reopen });
}

async function uploadSticker(image: Blob, details: StickerDetails) {
  const form = new FormData();
  const name = image.type === 'image/webp' ? 'figurinha.webp' : 'figurinha.png';
  form.append('image', new File([image], name, { type: image.type, lastModified: 0 })); // so that a second try is the same upload
  form.append('target', 'sticker');
  for (const [field, value] of Object.entries(details)) if (value) form.append(field, String(value));
  try {
    const { sticker } = await upload<StickerUpload>('/api/upload', form);
    if (!sticker) throw new Error('The reply has no sticker');
  } catch (error) {
    showFailure(error, 'Não foi possível criar a figurinha.');
    return false;
  }
  avisoRapido('Figurinha criada. Toque nela para enviar.');
  return true;
}
