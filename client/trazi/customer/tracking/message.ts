import type { StatusCorrida } from '../../records';
import { TRAZI_TRACK } from './state';
import { part, write } from './view';

export interface Note {
  text: string;
  tone?: 'ok' | 'erro';
}

/** How long the answer to a tap stands before the ride's own note returns, unless the ride has moved on. */
const SHOWN_MS = 8000;

let answer: (Note & { until: number; status: StatusCorrida | null }) | undefined;

/** Answers a tap in the line for notes. */
export function say(text: string, tone?: Note['tone']) {
  answer = { text, tone, until: Date.now() + SHOWN_MS, status: TRAZI_TRACK.estado };
  drawNote(answer);
}

/** Draws the note that belongs to the ride's state. */
export function drawStatusNote(note: Note | undefined, status: StatusCorrida) {
  if (answer && (answer.status !== status || answer.until < Date.now())) answer = undefined;
  drawNote(answer ?? note);
}

function drawNote(note: Note | undefined) {
  const line = part('track-msg');
  line.hidden = !note;
  line.dataset.tone = note?.tone ?? '';
  write({ 'track-msg': note?.text ?? '' });
}
