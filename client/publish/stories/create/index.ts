/*
 * Takes a photo or video from a file picker, the camera or a caller, checks it and opens the panel
 * from which it is published. The pickers, the camera and callers elsewhere all end in
 * onStoryFile, which refuses wrong types and sizes, has long videos cut and hands the result to
 * openPanel. The file and its preview URL are kept in the shared `stories` object: publishStory
 * reads the file from there, and the panel's close handler empties both.
 */
import { showSignInHint } from '../../../shell/account/guest';
import { blockReload } from '../../../shell/boot/reload-guard';
import { cortarVideo, validarDuracaoVideo } from '../../../shell/device/video';
import { element, html, put } from '../../../shell/html';
import { latest } from '../../../shell/net/latest';
import { showError } from '../../../shell/request';
import { runIsolated } from '../../../shell/router';
import { abrirSheetAcoes, showSheet } from '../../../shell/sheet';
import { state } from '../../../shell/state';
import { avisoRapido, showBar } from '../../../shell/toast';
import { onSubmit } from '../../../shell/ui/submit';
import { stories } from '../state';
import { prepararVovovoDoStory } from './dating-card';
import { closeStoryCreate, el, panel } from './panel';
import { publishStory, showStoryFailure } from './publish';

const STORY_IMAGE_TYPES = ['image/jpeg', 'image/png', 'image/webp'];
const STORY_VIDEO_TYPES = ['video/mp4', 'video/webm', 'video/quicktime'];
/**
 * Both size limits are inclusive: a file of exactly 8,388,608 bytes still passes as an image, one
 * byte more is refused.
 */
const STORY_IMAGE_MAX = 8 * 1024 * 1024;
const STORY_VIDEO_MAX = 20 * 1024 * 1024;
const MAX_VIDEO_SECONDS = 8;

const pickers = element(html`
  <div hidden>
    <input type="file" accept="${[...STORY_IMAGE_TYPES, ...STORY_VIDEO_TYPES].join()}">
    <input type="file" accept="${STORY_VIDEO_TYPES.join()}">
  </div>`);
document.body.append(pickers);
pickers.addEventListener('change', ({ target }) => onStoryFile((target as HTMLInputElement).files?.[0]));

function openPicker(index: number) {
  // The index is the input's place in the markup above: 0 takes images and videos, 1 videos alone.
  // Reordering the inputs would change what `sources` opens.
  const picker = pickers.children[index] as HTMLInputElement;
  picker.value = ''; // the same file can be chosen again
  picker.click();
}

const sources: Record<string, () => unknown> = {
  camera: async () => (await import('../camera')).abrirVovovoCameraModal(onStoryFile),
  photo: () => openPicker(0),
  video: () => openPicker(1),
};

export const startStoryCreate = () => (state.user ? abrirMidiaSheet().catch(showError) : showSignInHint());

/** Asks where the photo or the video comes from. */
async function abrirMidiaSheet() {
  const source = await abrirSheetAcoes('Postar no Vovovo', [
    { id: 'camera', rotulo: 'Tirar foto agora', desc: 'Abrir a câmera' },
    { id: 'photo', rotulo: 'Escolher foto', desc: 'Da galeria ou armazenamento' },
    { id: 'video', rotulo: 'Escolher vídeo', desc: 'Até 8 segundos' },
    { id: '', rotulo: 'Cancelar' },
  ]);
  // An answer without an entry in `sources` runs nothing, so cancelling needs no branch of its
  // own.
  await sources[source ?? '']?.();
}

/** Cutting takes seconds, and another file may be chosen meanwhile. */
const nextFile = latest();

/** Checks a chosen or captured file and opens the creation panel with it. */
export async function onStoryFile(file: File | undefined) {
  if (!file) return;
  // Judged by the type the file declares, not by its content. The `accept` lists bind neither
  // dropped nor captured files, so the check is needed here too.
  const isVideo = STORY_VIDEO_TYPES.includes(file.type);
  if (!isVideo && !STORY_IMAGE_TYPES.includes(file.type))
    return avisoRapido('Formato não suportado. Envie JPEG, PNG, WebP, MP4, WebM ou MOV.');
  if (!isVideo && file.size > STORY_IMAGE_MAX) return avisoRapido('Imagem muito grande (máx. 8 MB).');
  if (isVideo && file.size > STORY_VIDEO_MAX) return avisoRapido('Vídeo muito grande (máx. 20 MB).');
  // Taken after the checks, so that a refused file does not discard a video still being cut. Once
  // a later file has passed them, the earlier result is dropped when it arrives.
  const signal = nextFile();
  const ready = isVideo ? await cutIfTooLong(file) : file;
  if (!signal.aborted) openPanel(ready);
}

async function cutIfTooLong(file: File) {
  const { precisa_cortar } = await validarDuracaoVideo(file, MAX_VIDEO_SECONDS);
  if (!precisa_cortar) return file;
  const notice = element(html`<p class="toast"></p>`);
  const showProgress = (seconds: number) => (notice.textContent = `✂️ Cortando vídeo… ${seconds}s/${MAX_VIDEO_SECONDS}s`);
  showProgress(0);
  const hideNotice = showBar(notice);
  const cut = await cortarVideo(file, MAX_VIDEO_SECONDS, showProgress);
  hideNotice();
  return cut;
}

let unblockReload: (() => void) | undefined;

function openPanel(file: File) {
  // An object URL holds its file in memory until it is revoked, so the former one is released
  // before its address is overwritten.
  URL.revokeObjectURL(stories.previewUrl);
  Object.assign(stories, { file, previewUrl: URL.createObjectURL(file) });
  const { previewUrl } = stories;
  put(
    el('sc-preview'),
    file.type.startsWith('video/')
      ? html`<video src="${previewUrl}" controls autoplay muted playsinline></video>`
      : html`<img src="${previewUrl}" alt="Prévia">`,
  );
  el('sc-caption').value = '';
  // With the panel already open, a new file just replaces the old one and clears the caption.
  // Blocking again would overwrite `unblockReload`, and the first block could no longer be lifted.
  if (!panel.open) {
    document.body.append(panel);
    showSheet(panel);
    unblockReload = blockReload('writing');
  }
  panel.scrollTop = 0;
  runIsolated(prepararVovovoDoStory);
}

el('sc-cancel').addEventListener('click', closeStoryCreate);
onSubmit(panel, publishStory, showStoryFailure);
// Runs however the panel was closed: by its button, by Escape or after publishing. Setting
// `stories.file` to null is also how publishStory notices that its file was given up.
panel.addEventListener('close', () => {
  unblockReload?.();
  put(el('sc-preview'), html``);
  URL.revokeObjectURL(stories.previewUrl);
  Object.assign(stories, { file: null, previewUrl: '' });
  // Removed once it has slid away, so that its fields do not count as unsent work.
  window.setTimeout(() => panel.open || panel.remove(), 300);
});
