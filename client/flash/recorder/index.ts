import { showSignInHint } from '../../shell/account/guest';
import { showError } from '../../shell/request';
import { state } from '../../shell/state';
import { closeCamera, flipCamera, openCamera, pickLength, startRecording, stopRecording } from './camera';
import { canUse, prepareFile } from './gallery';
import { el, panel } from './panel';
import { publishPending } from './publish';
import { type ClipOptions, limparPendente, openClip, toggleMark, toggleMarks, togglePreview } from './sheet';

/** Opens the recorder with the camera running. */
export async function abrirCamera() {
  limparPendente();
  await openCamera();
}

/** A tap on "Gravar Rivir" in the feed's top bar. */
export const startRecorder = () => (state.user ? abrirCamera() : showSignInHint());

/** Opens the sheet with a video that another screen has made. */
export function abrirVideo(video: Blob, options?: ClipOptions) {
  closeCamera();
  limparPendente();
  openClip(video, options);
}

const picker = el<HTMLInputElement>('input[type=file]');

const taps: Record<string, (button: HTMLButtonElement) => unknown> = {
  close: () => panel.close(),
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
  closeCamera();
  limparPendente();
});
