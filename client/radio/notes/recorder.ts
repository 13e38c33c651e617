import { showSignInHint } from '../../shell/account/guest';
import { blockReload } from '../../shell/boot/reload-guard';
import { type Capture, canCapture, capture, VOICE } from '../../shell/device/capture';
import { canRecord, type Recorded, type Recording, record } from '../../shell/device/record';
import { must } from '../../shell/dom/query';
import { wait } from '../../shell/dom/timing';
import { fmtRelogio } from '../../shell/format';
import { showSheet } from '../../shell/sheet';
import { state } from '../../shell/state';
import { withBusyButton } from '../../shell/ui/busy-button';
import { aviso } from '../core/notice';
import { AUDIO_TYPES, isWorthKeeping } from './audio';
import { loadSound, unloadSound } from './player';
import { chosenTheme, publishNote, selectChip, wireChips } from './publish';

const MAX_SECONDS = 60;
const MICROPHONE_TIMEOUT_MS = 8000;

let recording: Recording | undefined;
let note: Recorded | null = null;
let unblockReload = () => {};

const sheet = () => must<HTMLDialogElement>('#rna-recorder');
const player = () => must<HTMLAudioElement>('#rna-audio');

function openRecorder() {
  if (!state.user) return showSignInHint('publicar');
  showStage('ready');
  showSheet(sheet());
}

function showStage(stage: 'ready' | 'recording' | 'stopped') {
  must('#rna-start').hidden = stage !== 'ready';
  must('#rna-stop').hidden = stage !== 'recording';
  must('#rna-descartar').hidden = stage === 'ready';
  sheet().classList.toggle('recording', stage === 'recording');
  if (stage !== 'stopped') must('#rna-timer').textContent = fmtRelogio(0);
}

async function rnaIniciar() {
  if (recording) return;
  const start = must<HTMLButtonElement>('#rna-start');
  Object.assign(start, { disabled: true, textContent: 'Abrindo microfone…' });
  const microphone = await rnaAbrirMic();
  Object.assign(start, { disabled: false, textContent: 'Iniciar' });
  if (!microphone) return aviso('Sem acesso ao microfone — libere o microfone para este site no navegador e tente de novo.');
  if (!sheet().open) return microphone.release();
  try {
    await recordFrom(microphone);
  } catch {
    recording = undefined;
    showStage('ready');
    aviso('Não foi possível gravar. Confira o microfone do aparelho.');
  } finally {
    microphone.release();
  }
}

/** Resolves once the recording has ended, however it did. */
async function recordFrom({ stream }: Capture) {
  const current = record(stream, {
    mimeTypes: AUDIO_TYPES,
    maxSeconds: MAX_SECONDS,
    onSecond: (seconds) => (must('#rna-timer').textContent = fmtRelogio(seconds)),
  });
  recording = current;
  showStage('recording');
  const recorded = await current.finished;
  if (recording !== current) return; // discarded
  recording = undefined;
  if (!isWorthKeeping(recorded)) {
    showStage('ready');
    return aviso('Gravação muito curta.');
  }
  showPreview(recorded);
  sheet().close();
}

/** A microphone of its own: the talk button's is closed outside a turn. One that is allowed too late is closed at once. */
function rnaAbrirMic(): Promise<Capture | null> {
  if (!canCapture() || !canRecord()) return Promise.resolve(null);
  const patience = new AbortController();
  const opened = capture(VOICE, { signal: patience.signal }).catch(() => null);
  const tooLate = wait(MICROPHONE_TIMEOUT_MS).then(() => null);
  return Promise.race([opened, tooLate]).then((microphone) => {
    if (!microphone) patience.abort();
    return microphone;
  });
}

function discardRecording() {
  const discarded = recording;
  recording = undefined;
  void discarded?.stop();
}

function showPreview(recorded: Recorded) {
  note = recorded;
  unblockReload = blockReload('recording');
  loadSound(player(), recorded.blob);
  must('#rna-preview').hidden = false;
  must('#rna-gravar').hidden = true;
}

/** Back to the start, without note, caption or category. */
function rnaLimpar() {
  note = null;
  unblockReload();
  unloadSound(player());
  must('#rna-preview').hidden = true;
  must('#rna-gravar').hidden = false;
  must<HTMLTextAreaElement>('#rna-texto').value = '';
  selectChip(must('#rna-categorias'));
}

async function rnaPublicar() {
  if (!note) return;
  await publishNote(note, must<HTMLTextAreaElement>('#rna-texto').value, chosenTheme('#rna-categorias'));
  rnaLimpar();
  aviso('Recado no ar na Zazur!');
}

export function wireRecorder() {
  must('#rna-btn-gravar').addEventListener('click', openRecorder);
  must('#rna-start').addEventListener('click', rnaIniciar);
  must('#rna-stop').addEventListener('click', () => recording?.stop());
  must('#rna-descartar').addEventListener('click', () => {
    sheet().close();
    rnaLimpar();
  });
  sheet().addEventListener('close', discardRecording);
  must('#rna-cancelar').addEventListener('click', rnaLimpar);
  wireChips(must('#rna-categorias'));
  const send = must<HTMLButtonElement>('#rna-enviar');
  send.addEventListener('click', () => withBusyButton(send, rnaPublicar, (error) => aviso((error as Error).message)));
}
