// One line for each letter, as painted by hand on a shop's wall. Fonts differ between machines; these don't.

const letters: Record<string, [path: string, width: number]> = {
  A: ['M0 14L5 0L10 14M2 9h6', 10],
  B: ['M0 7h5a3.5 3.5 0 0 0 0-7H0v14h5.5a3.5 3.5 0 0 0 0-7', 9],
  C: ['M9 2.5A5.5 7 0 1 0 9 11.5', 9],
  D: ['M0 0v14h3a7 7 0 0 0 0-14z', 10],
  E: ['M7.5 0H0v14h7.5M0 7h6', 7.5],
  F: ['M7.5 0H0v14M0 7h6', 7],
  G: ['M9 2.5A5.5 7 0 1 0 9.5 11V8H6', 9.5],
  H: ['M0 0v14M9 0v14M0 7h9', 9],
  I: ['M0 0v14', 0],
  J: ['M6 0v10a3 4 0 0 1-6 0', 6],
  K: ['M0 0v14M8 0L0 8.5M3 6l5.5 8', 8],
  L: ['M0 0v14h7', 7],
  M: ['M0 14V0l5.5 8L11 0v14', 11],
  N: ['M0 14V0l9 14V0', 9],
  O: ['M5.5 0a5.5 7 0 1 0 .01 0z', 11],
  P: ['M0 14V0h4.5a4 4 0 0 1 0 8H0', 8],
  Q: ['M5.5 0a5.5 7 0 1 0 .01 0zM7 10l4 5', 11],
  R: ['M0 14V0h4.5a4 4 0 0 1 0 8H0M4 8l5 6', 9],
  S: ['M8 2.2C6-1 .5-.5.5 3.5S8.5 6.5 8.5 10.5 2 15.5 0 11.8', 8.5],
  T: ['M0 0h9M4.5 0v14', 9],
  U: ['M0 0v9a4.5 5 0 0 0 9 0V0', 9],
  V: ['M0 0l4.5 14L9 0', 9],
  W: ['M0 0l3.5 14L7 4l3.5 10L14 0', 14],
  X: ['M0 0l8.5 14M8.5 0L0 14', 8.5],
  Y: ['M0 0l4.5 7L9 0M4.5 7v7', 9],
  Z: ['M0 0h8.5L0 14h8.5', 8.5],
  0: ['M4.5 0a4.5 7 0 1 0 .01 0z', 9],
  1: ['M0 3l4-3v14', 4],
  2: ['M0 3a4 3.5 0 0 1 8 .5C8 7 0 10 0 14h8.5', 8.5],
  3: ['M0 1.5C3-1 8 0 8 3.5S3 7 3 7s5.5 0 5.5 3.5S3 15.5 0 12.5', 8.5],
  4: ['M6 14V0L0 10h9', 9],
  5: ['M8 0H1L.5 6C4 4.5 8.5 6 8.5 9.5S3 15.5 0 12.5', 8.5],
  6: ['M7.5 1C3-1 0 5 0 9.5a4.3 4.5 0 1 0 4.3-4.5Q1 5 0 9', 8.6],
  7: ['M0 0h8.5L3 14', 8.5],
  8: ['M4.5 6.5a3.5 3.2 0 1 1 .01 0a4.5 3.7 0 1 1-.01 0z', 9],
  9: ['M1 13C5.5 15 8.6 9 8.6 4.5a4.3 4.5 0 1 0-4.3 4.5Q7.5 9 8.6 5', 8.6],
  '+': ['M0 7.5h8M4 3.5v8', 8],
  '=': ['M0 5.5h8M0 9.5h8', 8],
  '-': ['M0 7.5h6', 6],
  ',': ['M1 12.5l-1 4', 1],
  '.': ['M0 13.8v.2', 0],
  '!': ['M0 0v9.5M0 13.8v.2', 0],
  '?': ['M0 2.5C1-1 8-1 7.5 3.5C7 6.5 4 6 4 10M4 13.8v.2', 7.5],
  $: ['M8 3.2C6 .5.5 1 .5 4S8.5 7 8.5 10.5 2 14.5 0 11.3M4.3-1v17', 8.5],
  ' ': ['', 4],
};

const accents: Record<string, (middle: number) => string> = {
  '\u0300': (x) => `M${x - 2}-6l3.5 2.5`,
  '\u0301': (x) => `M${x + 2}-6l-3.5 2.5`,
  '\u0302': (x) => `M${x - 3}-3.2l3-3 3 3`,
  '\u0303': (x) => `M${x - 4}-3.5q2-3 4-1.3t4-1.2`,
  '\u0327': (x) => `M${x} 14.5q3 2.5-1.5 4`,
};

/** Text centred on x; y is its middle line, `size` the height of a capital. */
export function sign(x: number, y: number, text: string, size = 14, color = '#fbf4e8', weight = 2.4) {
  // Where the next letter starts; `last` keeps the width of the letter before it, for an accent
  // that may follow.
  let width = 0;
  let last = 0;
  let path = '';
  for (const mark of text.toUpperCase().normalize('NFD')) {
    const accent = accents[mark];
    if (accent) {
      // By now `width` has moved past the letter, so its own width and the 4.5 gap are taken back.
      // After an A that is 14.5 - 10 - 4.5 = 0, with 5 as the middle. Nothing advances here, so a
      // second mark lands on the same letter.
      path += `<path transform="translate(${width - last - 4.5} 0)" d="${accent(last / 2)}"/>`;
      continue;
    }
    // A mark without an entry draws nothing and takes the room of a space.
    const [stroke, wide] = letters[mark] ?? ['', 4];
    path += `<path transform="translate(${width} 0)" d="${stroke}"/>`;
    width += wide + 4.5;
    last = wide;
  }
  const scale = size / 14;
  // Taking off 4.5 drops the gap after the last letter, which would pull the text to the left. The
  // weight scales too: 2.4 becomes 4.8 at size 28.
  return `<g transform="translate(${x - ((width - 4.5) * scale) / 2} ${y - size / 2}) scale(${scale})" fill="none"
      stroke="${color}" stroke-width="${weight}" stroke-linecap="round" stroke-linejoin="round">${path}</g>`;
}
