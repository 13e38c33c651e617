import { showSignInHint } from '../../shell/account/guest';
import { blockReload } from '../../shell/boot/reload-guard';
import { cortarVideo, validarDuracaoVideo } from '../../shell/device/video';
import { $ } from '../../shell/dom/query';
import { element, html, put } from '../../shell/html';
import { runIsolated } from '../../shell/router';
import { abrirSheetAcoes, showSheet } from '../../shell/sheet';
import { state } from '../../shell/state';
import { avisoRapido, showBar } from '../../shell/toast';
import { prepararVovovoDoStory } from './card';
import { el, panel } from './panel';
import { publishStory } from './publish';
import { stories } from './state';

const STORY_IMAGE_TYPES = ['image/jpeg', 'image/png', 'image/webp'];
const STORY_VIDEO_TYPES = ['video/mp4', 'video/webm', 'video/quicktime'];
const STORY_IMAGE_MAX = 8 * 1024 * 1024;
const STORY_VIDEO_MAX = 20 * 1024 * 1024;
/** Seconds; of a longer video the first ones are taken. */
const LONGEST = 8;

const pickers = element(html`
  <div hidden>
    <input type="file" accept="${[...STORY_IMAGE_TYPES, ...STORY_VIDEO_TYPES].join()}">
    <input type="file" accept="${STORY_VIDEO_TYPES.join()}">
  </div>`);
document.body.append(pickers);
pickers.addEventListener('change', ({ target }) => onStoryFile((target as HTMLInputElement).files?.[0]));

function pick(which: number) {
  const picker = pickers.children[which] as HTMLInputElement;
  picker.value = ''; // the same file can be chosen again
  picker.click();
}

const ways: Record<string, () => unknown> = {
  camera: async () => (await import('./camera')).abrirVovovoCameraModal(onStoryFile),
  photo: () => pick(0),
  video: () => pick(1),
};

/** Asks where the photo or the video comes from. */
export async function startStoryCreate() {
  if (!state.user) return showSignInHint();
  const way = await abrirSheetAcoes('Postar no Vovovo', [
    { id: 'camera', rotulo: 'Tirar foto agora', desc: 'Abrir a câmera' },
    { id: 'photo', rotulo: 'Escolher foto', desc: 'Da galeria ou armazenamento' },
    { id: 'video', rotulo: 'Escolher vídeo', desc: 'Até 8 segundos' },
    { id: '', rotulo: 'Cancelar' },
  ]);
  await ways[way ?? '']?.();
}

/** Grows with each file: one that was cut for a while may no longer be wanted. */
let chosen = 0;

/** Takes a photo or a video for a story, and asks what to say about it. */
export async function onStoryFile(file: File | undefined) {
  if (!file) return;
  const isVideo = STORY_VIDEO_TYPES.includes(file.type);
  if (!isVideo && !STORY_IMAGE_TYPES.includes(file.type))
    return avisoRapido('Formato não suportado. Envie JPEG, PNG, WebP, MP4, WebM ou MOV.');
  if (!isVideo && file.size > STORY_IMAGE_MAX) return avisoRapido('Imagem muito grande (máx. 8 MB).');
  if (isVideo && file.size > STORY_VIDEO_MAX) return avisoRapido('Vídeo muito grande (máx. 20 MB).');
  const mine = ++chosen;
  const ready = isVideo ? await fitVideo(file) : file;
  if (mine === chosen) openPanel(ready);
}

async function fitVideo(file: File) {
  const { precisa_cortar } = await validarDuracaoVideo(file, LONGEST);
  if (!precisa_cortar) return file;
  const notice = element(html`<p class="toast"></p>`);
  const tell = (seconds: number) => (notice.textContent = `✂️ Cortando vídeo… ${seconds}s/${LONGEST}s`);
  tell(0);
  const endings = [showBar(notice), blockReload('recording')];
  const cut = await cortarVideo(file, LONGEST, tell);
  for (const end of endings) end();
  return cut;
}

let done: (() => void) | undefined;

function openPanel(file: File) {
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
  if (!panel.open) {
    document.body.append(panel);
    showSheet(panel);
    done = blockReload('writing');
  }
  panel.scrollTop = 0;
  runIsolated(prepararVovovoDoStory);
}

el('sc-cancel').addEventListener('click', () => panel.close());
$('form', panel)?.addEventListener('submit', (event) => {
  event.preventDefault();
  runIsolated(publishStory);
});
panel.addEventListener('close', () => {
  done?.();
  put(el('sc-preview'), html``);
  URL.revokeObjectURL(stories.previewUrl);
  Object.assign(stories, { file: null, previewUrl: '' });
  // It slides away first. What its fields hold is nobody's unfinished work any more.
  window.setTimeout(() => panel.open || panel.remove(), 300);
});
