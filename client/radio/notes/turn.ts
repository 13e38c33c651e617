import { canRecord, type Recorded, type Recording, record } from '../../shell/device/record';
import { AUDIO_TYPES, isWorthKeeping } from './audio';

let recording: Recording | undefined;
let handleNote: (note: Recorded | null) => unknown = () => {};

/** Called with each recorded turn that can become a voice note, and with null when none is left to offer. */
export function onNote(handle: typeof handleNote) {
  handleNote = handle;
}

/** Records the member's own turn, from their microphone, until `pararRecado` or `descartarRecado`. */
export function gravarVez(microphone: MediaStream) {
  if (!canRecord()) return;
  void recording?.stop();
  const turn = record(microphone, { mimeTypes: AUDIO_TYPES });
  recording = turn;
  turn.finished.then(
    (note) => {
      if (recording !== turn) return; // discarded, or replaced by a newer turn
      recording = undefined;
      if (isWorthKeeping(note)) handleNote(note);
    },
    () => {}, // the turn was heard all the same
  );
}

/** The turn is over: what was recorded is offered as a voice note. */
export const pararRecado = () => void recording?.stop();

/** The member leaves the channel: neither the running recording nor the note on offer is kept. */
export function descartarRecado() {
  const discarded = recording;
  recording = undefined;
  void discarded?.stop();
  handleNote(null);
}
