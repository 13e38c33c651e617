import { urlFigurinha } from '../../../common/stickers';
import { showSignInHint } from '../../shell/account/guest';
import { $ } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import { api, enviarArquivoComProgresso, showError } from '../../shell/request';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { icon } from '../../shell/ui/icon';
import type { Sticker } from '../records';
import type { StickerDetails } from '../stickers';

const INVITATION = 'Entre na sua conta para criar e guardar figurinhas.';

/** The member's stickers, or null when they could not be loaded. Asked for once in each opening of the panel. */
let minhas: Promise<Sticker[] | null> | undefined;

export function forgetOwn() {
  minhas = undefined;
}

/** Shows the member's own stickers in the panel. */
export async function renderMinhas(place: HTMLElement) {
  if (!state.user) return put(place, html`<p class="hint">${INVITATION}</p>`);
  minhas ??= api<{ stickers?: Sticker[] }>('/api/stickers').then(
    ({ stickers }) => stickers ?? [],
    () => null,
  );
  put(place, html`<p class="loading">Carregando suas figurinhas…</p>`);
  const loading = place.firstElementChild;
  const stickers = await minhas;
  if (!loading?.isConnected) return; // another tab is shown by now
  if (!stickers) forgetOwn();
  const hint = stickers?.length ? 'Toque em uma figurinha para enviar.' : 'Sua caixa ainda está vazia.';
  put(
    place,
    html`
      <div class="own">
        <button class="btn quiet wide" data-create>➕ Criar figurinha com uma imagem ou GIF</button>
        <p class="hint">${stickers ? hint : 'Não deu para carregar suas figurinhas. Toque em "Minhas" para tentar de novo.'}</p>
        <ul class="stickers">${stickers?.map(ownSticker)}</ul>
      </div>`,
  );
  $('.own', place)?.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest('button');
    if (button?.hasAttribute('data-create')) void criarFigurinha(place);
    if (button?.dataset.delete) void apagar(button, stickers ?? [], place);
  });
}

const ownSticker = ({ id, key }: Sticker) => html`
  <li>
    <button data-figurinha="${key}" title="Enviar figurinha"><img src="${urlFigurinha(key)}" alt="Figurinha" width="72" height="72" loading="lazy" decoding="async"></button>
    <button class="delete" data-delete="${id}" aria-label="Apagar figurinha" title="Apagar">${icon('x', 'small')}</button>
  </li>`;

async function apagar(button: HTMLButtonElement, stickers: Sticker[], place: HTMLElement) {
  if (!confirm('Apagar esta figurinha?')) return;
  button.disabled = true;
  try {
    const reply = await api(`/api/stickers/${button.dataset.delete}`, { method: 'DELETE' });
    if (reply?.unauthorized) throw new Error(INVITATION);
    minhas = Promise.resolve(stickers.filter(({ id }) => String(id) !== button.dataset.delete));
    if (button.isConnected) await renderMinhas(place);
  } catch (error) {
    button.disabled = false;
    showError(error);
  }
}

/** Opens the sticker editor and keeps what is made there. */
export async function criarFigurinha(place: HTMLElement) {
  if (!state.user) return showSignInHint(INVITATION);
  const editor = await import('../stickers').catch(() => null);
  if (!editor) return avisoRapido('Editor de figurinhas indisponível.');
  place.closest<HTMLElement>('[popover]')?.hidePopover(); // so that the focus goes back to the button that opened the panel
  editor.abrirEditorFigurinha({ onPronto: (image, details) => enviar(image, details, place) });
}

async function enviar(image: Blob, details: StickerDetails, place: HTMLElement) {
  const form = new FormData();
  form.append('image', image, image.type === 'image/webp' ? 'figurinha.webp' : 'figurinha.png');
  form.append('target', 'sticker');
  for (const [field, value] of Object.entries(details)) if (value) form.append(field, String(value));
  const reply = await enviarArquivoComProgresso('/api/upload', form).catch(() => null);
  if (!reply?.ok || !reply.data.sticker) {
    if (reply?.status === 401) void showSignInHint(INVITATION);
    else avisoRapido(reply?.data.error || 'Não foi possível criar a figurinha.');
    return false;
  }
  forgetOwn();
  if ($('.own', place)) void renderMinhas(place);
  avisoRapido('Figurinha criada. Toque nela para enviar.');
  return true;
}
