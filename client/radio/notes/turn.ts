import { canRecord, type Recorded, type Recording, record } from '../../shell/device/record';
import { AUDIO_TYPES, isWorthKeeping } from './audio';

let current: { microphone: MediaStream; recording: Recording } | undefined;
let handleNote: (note: Recorded | null) => unknown = () => {};

/** Called with each recorded turn that can become a voice note, and with null when none is left to offer. */
export function onNote(handle: typeof handleNote) {
  handleNote = handle;
}

/** The member's voice while it is on the air. */
export const ownVoice = () => current?.microphone;

/** Records the member's own turn, from their microphone, until `pararRecado` or `descartarRecado`. */
export function comecarRecado(microphone: MediaStream) {
  if (!canRecord()) return;
  const turn = { microphone, recording: record(microphone, { mimeTypes: AUDIO_TYPES }) };
  current = turn;
  turn.recording.finished.then(
    (note) => {
      if (current !== turn) return; // discarded, or replaced by a newer turn
      current = undefined;
      if (isWorthKeeping(note)) handleNote(note);
    },
    () => {}, // the turn was heard all the same
  );
}

/** The turn is over: what was recorded of it is offered as a voice note. The next one may have begun already. */
export function pararRecado(microphone: MediaStream) {
  if (current?.microphone === microphone) void current.recording.stop();
}

/** The member leaves the channel: neither the running recording nor the note on offer is kept. */
export function descartarRecado() {
  const discarded = current;
  current = undefined;
  void discarded?.recording.stop();
  handleNote(null);
}
