import { MAX_LISTING_PHOTOS } from '../../../common/market';
import { must } from '../../shell/dom/query';
import { midiaUrl } from '../../shell/format';
import { html, put } from '../../shell/html';
import type { UploadResult } from '../../shell/records';
import { isUnauthorized, RequestFailure, refusalText, showError, upload } from '../../shell/request';
import { avisoRapido } from '../../shell/toast';
import { icon } from '../../shell/ui/icon';
import { form, publishButton, sheet } from './view';

const MAX_PHOTO_BYTES = 5 * 1024 * 1024;

/** Media keys of the attached photos, in their order. */
let keys: string[] = [];
/** Photos that did not arrive: a listing is not published without one that its seller has chosen. */
let failed: File[] = [];
let onChange = () => {};

const picker = must<HTMLInputElement>('#feira-arquivos', form);
const button = must('#feira-foto', form);

export const attachedPhotos = () => keys;
export const failedPhotos = () => failed;

export function setPhotos(saved: string[]) {
  keys = saved;
  failed = [];
  draw();
}

function draw() {
  const count = keys.length;
  button.textContent = count ? `✅ ${count} foto${count > 1 ? 's' : ''} anexada${count > 1 ? 's' : ''}` : '🖼️ Foto';
  put(
    must('#feira-fotos', form),
    html`
      ${keys.map(
        (key, i) => html`
          <figure><img src="${midiaUrl(key)}" alt="Foto ${i + 1}" width="96" height="96"><button type="button" class="icon-btn" name="remove" value="${i}" aria-label="Remover foto ${i + 1}">${icon('x', 'small')}</button></figure>`,
      )}
      ${failed.length > 0 && html`<p class="notice danger">${failed.length > 1 ? `${failed.length} fotos não foram enviadas.` : 'Uma foto não foi enviada.'} <button type="button" class="link" name="retry">Tentar de novo</button> <button type="button" class="link" name="drop">Deixar de fora</button></p>`}`,
  );
}

function change(nextKeys: string[], nextFailed = failed) {
  keys = nextKeys;
  failed = nextFailed;
  draw();
  onChange();
}

/** Uploads the chosen files one after the other; meanwhile nothing can be published. */
async function attach(files: File[]) {
  const places = MAX_LISTING_PHOTOS - keys.length - failed.length;
  if (!files.length) return;
  if (places <= 0) return avisoRapido(`Máximo de ${MAX_LISTING_PHOTOS} fotos por anúncio.`);
  if (files.length > places) avisoRapido(`Só cabem mais ${places} foto${places > 1 ? 's' : ''}.`);
  publishButton.disabled = true;
  try {
    for (const file of files.slice(0, places)) if (!(await uploadPhoto(file))) break;
  } finally {
    publishButton.disabled = false;
  }
}

/** False when the person has to sign in first. */
async function uploadPhoto(file: File) {
  if (file.size > MAX_PHOTO_BYTES) {
    avisoRapido('Imagem muito grande (máx. 5 MB).');
    return true;
  }
  button.textContent = '⏳ Enviando…';
  const body = new FormData();
  body.append('image', file);
  body.append('target', 'market');
  try {
    const { key } = await upload<UploadResult>('/api/upload', body);
    change([...keys, key]);
  } catch (error) {
    if (isUnauthorized(error)) {
      draw();
      showError(error);
      return false;
    }
    const isRefused = error instanceof RequestFailure;
    avisoRapido(isRefused ? refusalText(error, 'Falha no upload.') : 'Erro ao enviar foto.');
    change(keys, isRefused ? failed : [...failed, file]);
  }
  return true;
}

function retry() {
  const files = failed;
  change(keys, []);
  return attach(files);
}

/** Wires the photo button, pasting and dropping. `changed` runs whenever other photos are attached. */
export function initPhotos(mayAttach: () => boolean, changed: () => void) {
  onChange = changed;
  button.addEventListener('click', () => mayAttach() && picker.click());
  picker.addEventListener('change', async () => {
    const files = [...(picker.files ?? [])];
    picker.value = ''; // the same file can be chosen again
    await attach(files);
  });
  sheet.addEventListener('click', ({ target }) => {
    const { name, value } = (target as Element).closest('button') ?? {};
    if (name === 'remove') change(keys.filter((_, i) => i !== Number(value)));
    if (name === 'drop') change(keys, []);
    if (name === 'retry') void retry();
  });
  const pictures = (data: DataTransfer | null) => [...(data?.files ?? [])].filter(({ type }) => /^image\/(jpeg|png|webp)$/.test(type));
  sheet.addEventListener('paste', ({ clipboardData }) => void attach(pictures(clipboardData)));
  sheet.addEventListener('dragover', (event) => event.preventDefault());
  sheet.addEventListener('drop', (event) => {
    event.preventDefault();
    void attach(pictures(event.dataTransfer));
  });
}
