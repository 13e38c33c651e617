import { midiaUrl } from '../../shell/format';
import { html, put } from '../../shell/html';
import { icon } from '../../shell/ui/icon';
import { composer, part } from '../field';
import { MAX_FOTOS, type Photo, pending } from './pending';

/** Whatever is attached, uploaded or not. */
export const hasPhotos = () => pending.photos.length + pending.unsent.length > 0;

export const rotuloMidia = (label: string) => {
  part('[name=media] span').textContent = label;
};

/** What the media button says while nothing is on its way. */
export function rotuloFotos() {
  const { clip, photos } = pending;
  if (clip) return clip.key ? 'Clipe pronto' : 'Clipe na prévia';
  return photos.length ? `${photos.length} foto${photos.length > 1 ? 's' : ''}` : 'Mídia';
}

export function atualizarBotaoPublicar() {
  const { clip, midiaEnviando, publicando } = pending;
  const button = part<HTMLButtonElement>('[name=publish]');
  const [label, look] = publicando
    ? ['Publicando…', '']
    : !clip
      ? ['Publicar', '']
      : midiaEnviando
        ? ['Convertendo vídeo…', 'converting']
        : clip.key
          ? ['✓ Publicar Vídeo', 'ready']
          : ['Publicar vídeo', ''];
  button.disabled = midiaEnviando || publicando;
  button.textContent = label;
  button.dataset.look = look;
}

/** Draws what is attached, and with it the marks for what not everybody wants to see. */
export function desenharMidiaComposer() {
  const { photos, clip } = pending;
  const box = part('.attached');
  box.hidden = part('.sensitive').hidden = !photos.length && !clip;
  put(box, clip ? clipBlock() : html`${photos.map(thumbnail)}${photos.length > 0 && photos.length < MAX_FOTOS && another}`);
}

const thumbnail = ({ key, url }: Photo, i: number) => html`
  <figure><img src="${midiaUrl(key, url)}" alt="Foto ${i + 1}" width="120" height="120"><button class="icon-btn" name="remove" value="${i}" aria-label="Remover foto ${i + 1}">${icon('x', 'small')}</button></figure>`;

const another = html`<button class="another" name="media" aria-label="Adicionar outra foto">${icon('plus')}</button>`;

function clipBlock() {
  const address = pending.clip?.preview ?? pending.clip?.url;
  return html`
    <figure class="clip-block">
      ${address ? html`<video src="${address}" controls autoplay loop muted playsinline></video>` : html`<p class="no-preview">${icon('clapperboard')}A prévia aparece depois do envio.</p>`}
      ${!pending.midiaEnviando && html`<button class="icon-btn" name="drop" aria-label="Remover clipe">${icon('x', 'small')}</button>`}
      <span class="tag">Clipe</span>
    </figure>`;
}

/** Marks what is attached as something that not everybody wants to see, or takes the mark away. */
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
  estado?: 'processando' | 'ok' | 'erro';
}

/** Shows how far an upload is. */
export function pintarEnvio({ texto, pct, estado }: Envio) {
  const strip = part('.sending');
  strip.hidden = false;
  strip.dataset.estado = estado ?? '';
  part('.sending p').textContent = texto;
  part('.sending b').textContent = estado === 'processando' ? '⏳' : pct === undefined ? '' : `${Math.round(pct)}%`;
  part('.sending [name=drop]').ariaLabel = pending.clip ? 'Remover clipe' : 'Desistir do envio';
  const bar = part<HTMLProgressElement>('.sending progress');
  if (pct === undefined || estado === 'processando') bar.removeAttribute('value');
  else bar.value = pct;
}

export const limparEnvio = () => {
  part('.sending').hidden = true;
};
