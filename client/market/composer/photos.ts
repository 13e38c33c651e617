import { MAX_LISTING_PHOTOS } from '../../../common/market';
import { must } from '../../shell/dom/query';
import { midiaUrl } from '../../shell/format';
import { html, put } from '../../shell/html';
import type { UploadResult } from '../../shell/records';
import { isUnauthorized, RequestFailure, refusalText, showError, upload, wasAnswered } from '../../shell/request';
import { avisoRapido } from '../../shell/toast';
import { icon } from '../../shell/ui/icon';
import { form, publishButton, sheet } from './view';

const MAX_PHOTO_BYTES = 5 * 1024 * 1024;

/** The chosen photos in their order: a media key, or the file itself until it has arrived. */
let photos: (string | File)[] = [];
let isUploading = false;
let onChange = () => {};

const picker = must<HTMLInputElement>('#feira-arquivos', form);
const button = must('#feira-foto', form);

export const attachedPhotos = () => photos.filter((photo) => typeof photo === 'string');
/** A listing is not published without a photo that its seller has chosen. */
export const missingPhotos = () => photos.filter((photo) => photo instanceof File);

export function setPhotos(saved: string[]) {
  photos = saved;
  draw();
}

function draw() {
  const count = attachedPhotos().length;
  const missing = isUploading ? 0 : missingPhotos().length;
  const attached = count ? `✅ ${count} foto${count > 1 ? 's' : ''} anexada${count > 1 ? 's' : ''}` : '🖼️ Foto';
  button.textContent = isUploading ? '⏳ Enviando…' : attached;
  put(
    must('#feira-fotos', form),
    html`
      ${attachedPhotos().map(
        (key, i) => html`
          <figure><img src="${midiaUrl(key)}" alt="Foto ${i + 1}" width="96" height="96"><button type="button" class="icon-btn" name="remove" value="${key}" aria-label="Remover foto ${i + 1}">${icon('x', 'small')}</button></figure>`,
      )}
      ${missing > 0 && html`<p class="notice danger">${missing > 1 ? `${missing} fotos não foram enviadas.` : 'Uma foto não foi enviada.'} <button type="button" class="link" name="retry">Tentar de novo</button> <button type="button" class="link" name="drop">Deixar de fora</button></p>`}`,
  );
}

function change(next: typeof photos) {
  photos = next;
  draw();
  onChange();
}

function attach(files: File[]) {
  const places = MAX_LISTING_PHOTOS - photos.length;
  if (!files.length) return;
  if (places <= 0) return avisoRapido(`Máximo de ${MAX_LISTING_PHOTOS} fotos por anúncio.`);
  if (files.length > places) avisoRapido(`Só cabem mais ${places} foto${places > 1 ? 's' : ''}.`);
  const fitting = files.slice(0, places);
  const accepted = fitting.filter(({ size }) => size <= MAX_PHOTO_BYTES);
  if (accepted.length < fitting.length) avisoRapido('Imagem muito grande (máx. 5 MB).');
  photos = [...photos, ...accepted];
  return uploadMissing();
}

/** Uploads one photo after the other, also those that are chosen meanwhile; until then nothing can be published. */
async function uploadMissing() {
  if (isUploading) return;
  isUploading = publishButton.disabled = true;
  const tried = new Set<File>();
  const next = () => missingPhotos().find((file) => !tried.has(file));
  for (let file = next(); file; file = next()) {
    tried.add(file);
    draw();
    if (!(await uploadPhoto(file))) break;
  }
  isUploading = publishButton.disabled = false;
  draw();
}

/** False when the person has to sign in first. */
async function uploadPhoto(file: File) {
  const body = new FormData();
  body.append('image', file);
  body.append('target', 'market');
  try {
    const { key } = await upload<UploadResult>('/api/upload', body);
    change(photos.map((photo) => (photo === file ? key : photo)));
  } catch (error) {
    if (isUnauthorized(error)) {
      showError(error);
      return false;
    }
    const isRefused = wasAnswered(error) && error.status !== 429;
    if (isRefused) change(photos.filter((photo) => photo !== file)); // another try would end the same
    avisoRapido(error instanceof RequestFailure ? refusalText(error, 'Falha no upload.') : 'Erro ao enviar foto.');
  }
  return true;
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
    if (name === 'remove') change(photos.filter((photo) => photo !== value));
    if (name === 'drop') change(attachedPhotos());
    if (name === 'retry') void uploadMissing();
  });
  const pictures = (data: DataTransfer | null) => [...(data?.files ?? [])].filter(({ type }) => /^image\/(jpeg|png|webp)$/.test(type));
  sheet.addEventListener('paste', ({ clipboardData }) => void attach(pictures(clipboardData)));
  sheet.addEventListener('dragover', (event) => event.preventDefault());
  sheet.addEventListener('drop', (event) => {
    event.preventDefault();
    void attach(pictures(event.dataTransfer));
  });
}
