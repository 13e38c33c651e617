import { showSignInHint } from '../../shell/account/guest';
import { showError } from '../../shell/request';
import { state } from '../../shell/state';
import { closeCamera, flipCamera, leaveCamera, openCamera, pickLength, startRecording, stopRecording } from './camera';
import { canUse, prepareFile } from './gallery';
import { el, panel } from './panel';
import { publishPending } from './publish';
import {
  type ClipOptions,
  limparPendente,
  mayDropClip,
  openClip,
  pendente,
  showClip,
  tellKept,
  toggleMark,
  toggleMarks,
  togglePreview,
} from './sheet';

const showKept = () => showClip('Este vídeo ainda não foi publicado.');

/** Opens the recorder with the camera running, or with the clip that was left in it. */
export async function abrirCamera() {
  if (pendente) return showKept();
  limparPendente();
  await openCamera();
}

/** A tap on "Gravar Rivir" in the feed's top bar. */
export const startRecorder = () => (state.user ? abrirCamera() : showSignInHint());

/** Opens the sheet with a video that another screen has made. */
export async function abrirVideo(video: Blob, options?: ClipOptions) {
  if (!(await mayDropClip())) return showKept();
  closeCamera();
  limparPendente();
  openClip(video, options);
}

const picker = el<HTMLInputElement>('input[type=file]');

/** The close button drops what there is. Escape and going back happen by mistake, and keep it for the next opening. */
async function dropAndClose() {
  if (!(await mayDropClip())) return;
  closeCamera();
  limparPendente();
  panel.close();
}

const taps: Record<string, (button: HTMLButtonElement) => unknown> = {
  close: dropAndClose,
  shutter: startRecording,
  stop: stopRecording,
  flip: flipCamera,
  length: ({ value }) => pickLength(Number(value)),
  pick: () => picker.click(),
  play: togglePreview,
  flag: toggleMarks,
  mark: ({ value }) => toggleMark(value),
};

/** What only members can do. */
const FOR_MEMBERS = ['shutter', 'pick'];

panel.addEventListener('click', async ({ target }) => {
  const button = (target as Element).closest('button');
  if (!button || !taps[button.name]) return;
  if (!state.user && FOR_MEMBERS.includes(button.name)) return showSignInHint();
  try {
    await taps[button.name]?.(button);
  } catch (error) {
    showError(error);
  }
});

picker.addEventListener('change', () => {
  const [file] = picker.files ?? [];
  picker.value = ''; // the same file can be chosen again
  if (!file || !canUse(file)) return;
  closeCamera();
  prepareFile(file).catch(showError);
});

el('form').addEventListener('submit', (event) => {
  event.preventDefault();
  if (state.user) void publishPending();
  else void showSignInHint();
});

panel.addEventListener('close', () => {
  void leaveCamera();
  if (pendente) tellKept();
});
