import { board } from './board';
import { content } from './content';
import type { Entry } from './entry';
import { mixed } from './mixed';
import { paid } from './paid';
import { streets } from './streets';
import { today } from './today';
import { trade } from './trade';
import { words } from './words';

/** Shuffles lists into one as one does with cards: each keeps its order and is spread over the whole. */
const shuffle = (...lists: Entry[][]) =>
  lists
    .flatMap((list) => list.map((entry, i) => ({ entry, place: (i + 0.5) / list.length })))
    .sort((one, other) => one.place - other.place)
    .map(({ entry }) => entry);

/** Everything that the town has published, the newest first. */
export const entries = [...today, ...shuffle(streets, words, board, content, trade, mixed), ...paid];
