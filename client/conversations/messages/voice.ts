import { showSignInHint } from '../../shell/account/guest';
import { blockReload } from '../../shell/boot/reload-guard';
import { state } from '../../shell/state';
import { prToast } from '../words';
import { fmtDur } from './bubbles';
import { prToggleDrawerOff } from './drawer';
import { prSubirMidia } from './files';
import { dm } from './state';
import { part } from './view';

/** A voice note that is being recorded. It belongs to the conversation in which it was begun. */
interface Recording {
  conversation: number;
  recorder: MediaRecorder;
  pieces: Blob[];
  since: number;
  tick: number;
  done(): void;
}

let recording: Recording | undefined;
let asking = false;

/** The longest note, in seconds. */
const LONGEST = 300;

/** Starts a voice note: the microphone opens here and nowhere else. */
export async function prIniciarAudio() {
  if (!state.user) return void showSignInHint();
  if (recording || asking || !dm.convId) return;
  if (!navigator.mediaDevices?.getUserMedia) return prToast('Seu navegador não grava áudio.');
  const { convId: conversation, opened } = dm;
  asking = true;
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true }).catch(() => null);
  asking = false;
  if (!stream) return prToast('Libere o microfone para gravar.');
  if (opened !== dm.opened) return release(stream); // they have left while the browser asked

  const recorder = new MediaRecorder(stream);
  const pieces: Blob[] = [];
  recorder.ondataavailable = ({ data }) => void (data.size && pieces.push(data));
  recorder.start(200);
  const tick = window.setInterval(count, 1000);
  recording = { conversation, recorder, pieces, since: performance.now(), tick, done: blockReload('recording') };
  prToggleDrawerOff();
  showPanel(true);
}

const release = (stream: MediaStream) => {
  for (const track of stream.getTracks()) track.stop();
};

function showPanel(shown: boolean) {
  part('pr-audio-panel').hidden = !shown;
  part('pr-compose').hidden = shown;
  part('pr-audio-timer').textContent = '0:00';
  part(shown ? 'pr-audio-send' : 'dm-chat-input').focus();
}

const secondsOf = ({ since }: Recording) => Math.min(LONGEST, Math.round((performance.now() - since) / 1000));

function count() {
  if (!recording) return;
  const seconds = secondsOf(recording);
  part('pr-audio-timer').textContent = fmtDur(seconds * 1000);
  if (seconds >= LONGEST) void prEnviarAudio();
}

/** Ends the recording and closes the microphone. */
function end(): Recording | undefined {
  const ended = recording;
  if (!ended) return;
  recording = undefined;
  window.clearInterval(ended.tick);
  showPanel(false);
  return ended;
}

/** Gives a voice note up. */
export function prCancelarAudio() {
  const ended = end();
  if (!ended) return;
  if (ended.recorder.state !== 'inactive') ended.recorder.stop();
  release(ended.recorder.stream);
  ended.done();
}

/** Sends the voice note to the conversation in which it was recorded. */
export async function prEnviarAudio() {
  const duration = recording && secondsOf(recording) * 1000;
  const ended = end();
  if (!ended) return;
  const { recorder, pieces, conversation } = ended;
  if (recorder.state !== 'inactive') {
    const stopped = new Promise((resolve) => (recorder.onstop = resolve)); // its last piece comes before that
    recorder.stop();
    await stopped;
  }
  release(recorder.stream);
  const type = recorder.mimeType.split(';')[0] || 'audio/webm';
  const note = new File(pieces, 'nota-de-voz.webm', { type });
  if (note.size >= 300) await prSubirMidia(note, 'audio', duration, conversation);
  ended.done();
}

export function startVoice() {
  part('pr-mic-btn').addEventListener('click', prIniciarAudio);
  part('pr-audio-cancel').addEventListener('click', prCancelarAudio);
  part('pr-audio-send').addEventListener('click', prEnviarAudio);
}
