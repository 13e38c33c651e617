import { blockReload } from '../../shell/boot/reload-guard';
import { fillCitySelect, onCity } from '../../shell/city';
import { medirVideo } from '../../shell/device/video';
import { fmtDuracao } from '../../shell/format';
import { put } from '../../shell/html';
import { confirmarAcao } from '../../shell/sheet';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { icon } from '../../shell/ui/icon';
import { flashDuracao } from './lengths';
import { button, el, openPanel, panel, showStatus } from './panel';

/** What another screen, or the recorder itself, says about a clip that is ready. */
export interface ClipOptions {
  /** What the sheet says first. */
  aviso?: string;
  caption?: string;
  /** A slug, or "todas". */
  city?: string;
  /** The listing that the clip shows. */
  productId?: number;
  duracao?: number;
  largura?: number;
  altura?: number;
  /** Whether it was filmed here: there is no other copy of it. */
  filmed?: boolean;
}

interface PendingClip {
  file: File;
  /** Seconds. */
  duracao: number;
  largura: number;
  altura: number;
  pendenteProduto?: number;
  filmed: boolean;
  /** Once it is uploaded: another try only has to publish it. */
  videoKey?: string;
}

/** The clip in the sheet, until it is published or dropped. */
export let pendente: PendingClip | null = null;

const preview = el<HTMLVideoElement>('.preview video');
const caption = el<HTMLTextAreaElement>('textarea');
const city = el<HTMLSelectElement>('#flash-city');
let flashSensivel: string[] = [];
let unblockReload: (() => void) | undefined;

const fileEnding = (type: string) => (type.includes('mp4') ? 'mp4' : type.includes('quicktime') ? 'mov' : 'webm');

/** Shows a clip in the sheet, ready to be published. */
export function openClip(video: Blob, options: ClipOptions = {}) {
  keepClip(video, options);
  showClip(options.aviso ?? 'Slideshow pronto. Confira e publique.');
}

/** Puts a clip into the sheet, also while that is closed. What was written while it was prepared stays. */
export function keepClip(video: Blob, options: ClipOptions) {
  const { productId, duracao = 0, largura = 0, altura = 0, filmed = false } = options;
  const clip: PendingClip = {
    file: new File([video], `flash-${Date.now()}.${fileEnding(video.type)}`, { type: video.type }),
    duracao: Math.round(duracao),
    largura,
    altura,
    pendenteProduto: productId,
    filmed,
  };
  pendente = clip;
  unblockReload = blockReload(filmed ? 'recording' : 'writing');
  preview.src = URL.createObjectURL(clip.file);
  void measure(clip);
  if (options.city) chooseCity(options.city);
  // Cut as the field itself counts, without leaving half an emoji.
  if (options.caption) caption.value = options.caption.slice(0, caption.maxLength).replace(/[\ud800-\udbff]$/, '');
  button('publish').disabled = false;
  button('publish').title = 'Tudo pronto! Aperte aqui para postar';
}

/** Opens the sheet with the clip that waits in it. A `silent` preview waits for a tap. */
export function showClip(aviso: string, silent = false) {
  openPanel('sheet');
  if (!silent) preview.play().catch(() => {}); // the browser may want a tap first
  if (!button('publish').disabled) showStatus(aviso, { pct: 100 }); // else it is being published
}

/** Says where a clip is whose sheet was closed. */
export const tellKept = () => avisoRapido('Seu vídeo ficou guardado. Toque na câmera do Rivir para publicar.', 5000);

/** Whether the clip in the sheet, or the recording that runs, may go. Of what is filmed here there is no other copy, so its author is asked. */
export const mayDropClip = async () =>
  !(pendente?.filmed || panel.dataset.recording === 'true') ||
  confirmarAcao('Descartar este vídeo?', 'Descartar', { desc: 'O que você filmou e a legenda se perdem.', cancelar: 'Manter' });

/** Fills in what the source of the clip did not know. */
async function measure(clip: PendingClip) {
  const { duration, width, height } = await medirVideo(clip.file);
  clip.largura = width || clip.largura;
  clip.altura = height || clip.altura;
  clip.duracao ||= duration ? Math.max(1, Math.round(duration)) : flashDuracao;
  if (clip !== pendente) return;
  // Of a phone's video that it cannot read, a browser plays the sound alone. The server converts it.
  el('.preview').toggleAttribute('data-unplayable', !width);
  showTime();
}

function chooseCity(slug: string) {
  city.value = slug;
  if (!city.value) city.value = 'todas';
}

function offerCities() {
  fillCitySelect(city);
  chooseCity(state.city);
}
onCity(() => {
  const chosen = city.value;
  offerCities(); // the list may arrive while the recorder is open
  if (pendente && !panel.open) chooseCity(chosen);
});

/** Drops the clip and all that was written about it, and makes the sheet ready for the next one. */
export function limparPendente() {
  unblockReload?.();
  pendente = null;
  URL.revokeObjectURL(preview.src);
  preview.removeAttribute('src');
  preview.load();
  el('.preview').removeAttribute('data-unplayable');
  caption.value = '';
  offerCities();
  flashSensivel = [];
  drawMarks();
  openMarks(false);
  el('.time').hidden = true;
  button('publish').disabled = true;
  button('publish').title = '';
}

/** The body that publishes the clip, as the sheet now reads. */
export const readClip = () => ({
  title: 'Rivir',
  caption: caption.value.trim(),
  city: city.value || 'todas',
  productId: pendente?.pendenteProduto,
  duracao: pendente?.duracao || flashDuracao,
  largura: pendente?.largura || null,
  altura: pendente?.altura || null,
  sensitive: flashSensivel.join() || null,
});

function openMarks(open: boolean) {
  el('#flash-marks').hidden = !open;
  button('flag').ariaExpanded = String(open);
}

export const toggleMarks = () => openMarks(!!el('#flash-marks').hidden);

export function toggleMark(mark: string) {
  const others = flashSensivel.filter((one) => one !== mark);
  flashSensivel = others.length < flashSensivel.length ? others : [...flashSensivel, mark];
  drawMarks();
}

function drawMarks() {
  for (const chip of panel.querySelectorAll<HTMLButtonElement>('[name=mark]'))
    chip.ariaPressed = String(flashSensivel.includes(chip.value));
  button('flag').ariaPressed = String(flashSensivel.length > 0);
}

export const togglePreview = () => (preview.paused ? preview.play() : preview.pause());

function showTime() {
  el('.time').hidden = !pendente;
  button('play').ariaLabel = preview.paused ? 'Tocar' : 'Pausar';
  put(button('play'), icon(preview.paused ? 'play' : 'pause'));
  const position = preview.currentTime ? fmtDuracao(preview.currentTime) : '0:00';
  el('.time span').textContent = `${position} / ${fmtDuracao(pendente?.duracao ?? 0)}`;
}
for (const type of ['timeupdate', 'play', 'pause']) preview.addEventListener(type, showTime);
