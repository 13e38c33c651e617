const PIECES_PER_TURN = 16;

const waiting: (() => void)[] = [];

/**
 * Awaited before each piece of a file that comes or goes. Node would handle those of all files before it looks at the next
 * request, so whoever sends or fetches three hundred at once would hold everybody up.
 */
export const nextPiece = () =>
  new Promise<void>((go) => {
    waiting.push(go);
    if (waiting.length === 1) setImmediate(letThrough);
  });

function letThrough() {
  for (const go of waiting.splice(0, PIECES_PER_TURN)) go();
  if (waiting.length) setImmediate(letThrough);
}
