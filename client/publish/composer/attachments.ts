import { midiaUrl } from '../../shell/format';
import { html, put } from '../../shell/html';
import { icon } from '../../shell/ui/icon';
import { composer, inComposer } from '../field';
import { MAX_FOTOS, type Photo, pending } from './pending';

/** Photos whose upload failed count, too. */
export const hasPhotos = () => pending.photos.length + pending.failedPhotos.length > 0;

export const rotuloMidia = (label: string) => {
  inComposer('[name=media] span').textContent = label;
};

/** The media button's label while no upload runs. */
export function rotuloFotos() {
  const { clip, photos } = pending;
  if (clip) return clip.key ? 'Clipe pronto' : 'Clipe na prévia';
  return photos.length ? `${photos.length} foto${photos.length > 1 ? 's' : ''}` : 'Mídia';
}

export function atualizarBotaoPublicar() {
  const { clip, midiaEnviando, isPublishing } = pending;
  const button = inComposer<HTMLButtonElement>('[name=publish]');
  const [label, look] = isPublishing
    ? ['Publicando…', '']
    : !clip
      ? ['Publicar', '']
      : midiaEnviando
        ? ['Convertendo vídeo…', 'converting']
        : clip.key
          ? ['✓ Publicar Vídeo', 'ready']
          : ['Publicar vídeo', ''];
  button.disabled = midiaEnviando || isPublishing;
  button.textContent = label;
  button.dataset.look = look;
}

/** Draws the attachments, and shows the sensitive marks while there are any. */
export function desenharMidiaComposer() {
  const { photos, clip } = pending;
  const box = inComposer('.attached');
  box.hidden = inComposer('.sensitive').hidden = !photos.length && !clip;
  put(box, clip ? clipBlock() : html`${photos.map(thumbnail)}${photos.length > 0 && photos.length < MAX_FOTOS && addPhotoButton}`);
}

const thumbnail = ({ key, url }: Photo, i: number) => html`
  <figure><img src="${midiaUrl(key, url)}" alt="Foto ${i + 1}" width="120" height="120"><button class="icon-btn" name="remove" value="${i}" aria-label="Remover foto ${i + 1}">${icon('x', 'small')}</button></figure>`;

const addPhotoButton = html`<button class="add-photo" name="media" aria-label="Adicionar outra foto">${icon('plus')}</button>`;

function clipBlock() {
  const src = pending.clip?.preview ?? pending.clip?.url;
  return html`
    <figure class="clip-block">
      ${src ? html`<video src="${src}" controls autoplay loop muted playsinline></video>` : html`<p class="no-preview">${icon('clapperboard')}A prévia aparece depois do envio.</p>`}
      ${!pending.midiaEnviando && html`<button class="icon-btn" name="drop" aria-label="Remover clipe">${icon('x', 'small')}</button>`}
      <span class="tag">Clipe</span>
    </figure>`;
}

/** Toggles one sensitive-content mark. */
export function toggleMark(mark: string) {
  const others = pending.sensitive.filter((one) => one !== mark);
  pending.sensitive = others.length < pending.sensitive.length ? others : [...others, mark];
  drawMarks();
}

export function drawMarks() {
  for (const chip of composer.querySelectorAll<HTMLButtonElement>('[name=sensitive]'))
    chip.ariaPressed = String(pending.sensitive.includes(chip.value));
}

interface Envio {
  texto: string;
  /** None while there is nothing to count. */
  pct?: number;
  estado?: 'processando' | 'ok' | 'erro' | 'recusado';
}

/** Shows the upload strip. */
export function pintarEnvio({ texto, pct, estado }: Envio) {
  const strip = inComposer('.sending');
  strip.hidden = false;
  strip.dataset.estado = estado ?? '';
  inComposer('.sending p').textContent = texto;
  inComposer('.sending b').textContent = estado === 'processando' ? '⏳' : pct === undefined ? '' : `${Math.round(pct)}%`;
  inComposer('.sending [name=drop]').ariaLabel = pending.clip ? 'Remover clipe' : 'Desistir do envio';
  const bar = inComposer<HTMLProgressElement>('.sending progress');
  if (pct === undefined || estado === 'processando') bar.removeAttribute('value');
  else bar.value = pct;
}

export const limparEnvio = () => {
  inComposer('.sending').hidden = true;
};
