/**
 * The parts that faces are put together from. All of them fit the same head: it stands between x 40 and 80 and between
 * y 38 and 94, on a picture of 120 by 160.
 */

const shape = (color: string, d: string) => `<path d="${d}" fill="${color}"/>`;
/**
 * The fill must be none, since SVG would otherwise fill the curve with black.
 */
const stroke = (color: string, width: number, d: string) =>
  `<path d="${d}" fill="none" stroke="${color}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`;
/**
 * A circle, unless a second radius makes it an ellipse.
 */
const dot = (color: string, x: number, y: number, r: number, ry = r) =>
  `<ellipse cx="${x}" cy="${y}" rx="${r}" ry="${ry}" fill="${color}"/>`;
/**
 * The opacity lies on the group, so parts that overlap inside it fade as one and show no darker
 * patches.
 */
const faded = (opacity: number, drawing: string) => `<g opacity="${opacity}">${drawing}</g>`;
/** Draws the left side and its mirror image. */
export const both = (drawing: string) => `${drawing}<g transform="translate(120 0) scale(-1 1)">${drawing}</g>`;
const repeat = (times: number, draw: (index: number) => string) => Array.from({ length: times }, (_, index) => draw(index)).join('');
/** The same thing in several places, written "x,y x,y". */
const each = (places: string, draw: (x: number, y: number, index: number) => string) =>
  places
    .split(' ')
    .map((place, index) => draw(Number(place.split(',')[0]), Number(place.split(',')[1]), index))
    .join('');

/** Locks of curly hair along an arc, from `from` to `to` degrees, each a little different from its neighbour. */
const locks = (color: string, x: number, y: number, rx: number, ry: number, from: number, to: number, size: number) =>
  repeat(Math.round((to - from) / 18) + 1, (index) => {
    // One lock every 18 degrees. As y grows downwards in SVG, 180 to 360 degrees runs over the top
    // of the head, with the crown at 270. From 198 to 342 gives 144 / 18 + 1 = 9 locks; 0 to 342
    // gives 20, a full ring with no lock doubled at 360.
    const angle = ((from + index * 18) * Math.PI) / 180;
    // The size varies by up to 12 percent with the index and not by chance, so the same hair comes
    // out the same each time.
    return dot(color, x + rx * Math.cos(angle), y + ry * Math.sin(angle), size * (1 + 0.12 * Math.sin(index * 2.4)));
  });

// ---- Skin, from light to dark: its colour, its shadow, the lines drawn on it, the lips.

export const skins = [
  ['#f3cdb4', '#dda283', '#5e3a2c', '#c04a58'],
  ['#f0c3a0', '#d99a76', '#7a4327', '#b8473f'],
  ['#e2b088', '#c28a60', '#5e3823', '#b24a42'],
  ['#d29a6d', '#b0764c', '#4d2c1a', '#b04a40'],
  ['#c4855a', '#9f633c', '#4a2617', '#a1423a'],
  ['#b57a4f', '#915a36', '#4a2617', '#8e3b2f'],
  ['#996240', '#76472b', '#361d12', '#a1413a'],
  ['#7d4d33', '#5d3623', '#2b1710', '#a03a3a'],
  ['#5c3828', '#41261b', '#20110c', '#97423d'],
] as const;

// ---- The head: its outline from the right temple (80, 62) down to the chin.

export const jaws = {
  oval: 'c0 10-1 17-5 23-4 6-9 9-15 9',
  round: 'c1 11 0 18-4 23.5-4 5-9.5 7.5-16 7.5',
  long: 'c0 11-1.5 18-5 25-3.5 6.5-9 10-15 10',
  square: 'c0 10 0 17-2.5 22.5-3 6.5-9.5 9.5-17.5 9.5',
  pointed: 'c0 9-2 16-7 22.5-4 5.5-8.5 9.5-13 9.5',
};

/**
 * Drawn for the eye at x 51.3; the mirror image puts the other at 120 - 51.3 = 68.7.
 */
export const eyes = {
  open: (color: string) => both(dot(color, 51.3, 65, 1.9, 2.3)),
  lashes: (color: string) => both(dot(color, 51.3, 65, 2, 2.4) + stroke(color, 1.2, 'M47.4 64.6c.8-2 2.3-2.9 4-2.9')),
  happy: (color: string) => both(stroke(color, 1.9, 'M48.2 66c1.2-2.6 4.8-2.6 6 0')),
  narrow: (color: string) => both(dot(color, 51.3, 65.2, 1.9, 1.9) + stroke(color, 1.2, 'M47.8 64c2-1.5 4.6-1.6 7 0')),
};

/**
 * Bare path data, as with the jaws: the caller has to choose colour and width of the line. Eyes
 * and mouths give finished SVG instead.
 */
export const noses = {
  small: 'M60.5 66c.6 3 1.4 5 1.2 6.2-.4 1-1.8 1-2.8.6',
  broad: 'M56.6 71.8c.6 1.7 2 1 3.4 1.6 1.4-.6 2.8.1 3.4-1.6',
  strong: 'M61 63c.8 4 2.6 7 2.2 8.8-.5 1.4-2.6 1.4-4.2.8',
  button: 'M58 72.2c1.2 1.1 2.8 1.1 4 0',
};

/**
 * These lie across the middle of the face and are drawn once, without a mirror image, which lets
 * the grin be lopsided.
 */
export const mouths = {
  smile: (lips: string) => stroke(lips, 2, 'M53.5 79.5c4 3.4 9 3.4 13 0'),
  // The white comes first, so that the line of the lips covers its edge.
  laugh: (lips: string) =>
    shape('#fff', 'M52.5 78.5c4 1.4 11 1.4 15 0-1 5-4 7-7.5 7s-6.5-2-7.5-7z') +
    stroke(lips, 1.5, 'M52.5 78.5c4 1.4 11 1.4 15 0M52.7 79c1 4.5 4 6.5 7.3 6.5s6.3-2 7.3-6.5'),
  grin: (lips: string) => stroke(lips, 2, 'M53.5 80.8c4.5 2.2 9.5 1.2 12.8-2.6'),
  lips: (lips: string) =>
    shape(lips, 'M52.8 79.6c2.8-1.6 5-2.4 7.2-1.2 2.2-1.2 4.4-.4 7.2 1.2-2 3.6-4.4 4.8-7.2 4.8s-5.2-1.2-7.2-4.8z') +
    faded(0.45, stroke('#3a1414', 0.9, 'M53.5 79.8c4 1.2 9 1.2 13 0')),
};

// ---- Hair: what lies behind the head and what lies on it. The second colour is for cords, bands and shine.

type Hair = (color: string, second: string) => [behind: string, front: string];

/**
 * Outlines shared by several hairstyles. Those named Back are filled behind the head, the others
 * on it, so a change to one shows in each style that uses it.
 */
const shortBack = 'M38.5 66c-2-20 7-30 21.5-30s23.5 10 21.5 30z';
/**
 * Falls to about y 122, well below the chin.
 */
const longBack = 'M35 70c-2-26 9-38 25-38s27 12 25 38c0 20 3 36 2 52-7 5-15 4-19 1H52c-4 3-12 4-19-1-1-16 2-32 2-52z';
/**
 * Ends at y 77 and so leaves the neck free, for hair that is gathered up.
 */
const pulledBack = 'M37 68c-2-22 8-33 23-33s25 11 23 33c-2 6-4 8-5 9H42c-2-1-4-4-5-9z';
/**
 * The hairline stands at y 47.5 in the middle and comes down to 62 at the temples.
 */
const pulledFront = 'M39.5 62c1-16 9-24 20.5-24s19.5 8 20.5 24c-4-8-9-13-20.5-14.5C48.5 49 43.5 54 39.5 62z';
/**
 * The lower edge lies near y 54, which keeps it clear of the eyes at 65.
 */
const fringe = 'M39.5 64c0-16 7-26 20.5-26s20.5 10 20.5 26c-1-5-2-8-4-10-11 2-23 2-33 0-2 2-3 5-4 10z';
/**
 * Parted in the middle: at x 60 it covers only y 36.5 to 41, and it comes down to 67.5 at the
 * sides.
 */
const curtains =
  'M60 36.5c-14 0-21.5 11-21.5 31 5-4 8-8 10-13 2-6 6-10 11.5-13.5 5.5 3.5 9.5 7.5 11.5 13.5 2 5 5 9 10 13 0-20-7.5-31-21.5-31z';
/**
 * Hardly wider than the head, x 39.8 to 80.2, so it can be used with nothing behind it.
 */
const closeCut = 'M39.8 62c0-15 8-23.5 20.2-23.5S80.2 47 80.2 62c-2-6-4-9-6-11-8-3-20-3-28 0-2 2-4 5-6.4 11z';

/**
 * Each style gives two drawings because the head has to be drawn between them. The second colour
 * goes by the name of what it paints: shine, band, cord or bead.
 */
export const hairs = {
  // Uses neither colour: there is only a faint white gleam on the skull.
  bald: () => ['', faded(0.3, stroke('#fff', 2.2, 'M49 45.5c3-2.5 7-3.5 11-3.3'))],
  balding: (color) => [
    both(dot(color, 41, 61, 4.6, 9.5)),
    both(shape(color, 'M40 67c-1.4-8-.4-14 3-19 1.6 4 1.4 8 .2 12-.8 2.4-1.8 4.4-3.2 7z')),
  ],
  // The same shape as crop, but the skin shows through by a quarter.
  buzz: (color) => ['', faded(0.75, shape(color, closeCut))],
  crop: (color) => ['', shape(color, closeCut)],
  sidePart: (color) => [
    shape(color, shortBack),
    shape(color, 'M39.5 63c-1-9 1-13 4-17 4-6 10-8 17-8 8 0 13 3 17 8 3 4 4 8 3 17-2-5-3-8-5-11-9 1-20 0-29-4-4 4-6 9-7 15z'),
  ],
  quiff: (color, shine) => [
    shape(color, shortBack),
    shape(
      color,
      'M39.6 63c-2-9-1-15 2-19-2-9 8-16 21-15 12 .5 19 7 17.5 15 2 5 2 11 .3 19-2-5-3-8-4.4-10.5-10 .5-20 0-29.6-3-4 3-5.8 7.5-6.8 13.5z',
    ) + faded(0.5, stroke(shine, 1, 'M49 45c2-7 8-11 16-11M58 46c2-5 6-8 12-8.5')),
  ],
  // Two rows of locks, 9 outside and 7 inside, over a close cut that fills the gaps between them.
  curlyTop: (color) => [
    shape(color, shortBack),
    shape(color, closeCut) + locks(color, 60, 51, 17, 12, 198, 342, 5.6) + locks(color, 60, 54, 13, 11, 216, 324, 5.4),
  ],
  pixie: (color, shine) => [
    shape(color, 'M37.5 70c-3-22 7-35 22.5-35s25.5 13 22.5 35z'),
    shape(color, 'M38.8 68c-3-21 7-32 22-32 13 0 22 11 20 31-2-2-3.6-6-4.4-11-4 0-7-1.5-9-4.5-5 4.5-13 6-20 4-4 3-6.6 7-8.6 12.5z') +
      faded(0.5, stroke(shine, 1, 'M66 42c0 4-3 8-8 10M72 45c0 3 1 6 3 8')),
  ],
  bob: (color) => [
    shape(color, 'M34 72c-2-26 9-39 26-39s28 13 26 39c0 8 0 14-2 20-8 3-14 2-16 0H52c-4 2-9 3-16 0-2-6-2-12-2-20z'),
    shape(color, fringe),
  ],
  longFringe: (color) => [shape(color, longBack), shape(color, fringe)],
  straight: (color, shine) => [
    shape(color, longBack),
    shape(color, curtains) + faded(0.5, both(stroke(shine, 0.9, 'M56 41c-8 4-12 11-14 20'))),
  ],
  longSide: (color, shine) => [
    shape(color, 'M33 70c-2-28 11-40 27-40s29 12 27 40c-1 16 3 30 5 46-8 5-18 4-20 2H48c-4 3-14 2-20-2 3-16 6-30 5-46z'),
    shape(color, 'M39 66c0-20 8-29 22-29 13 0 20 10 20 28-7-3-13-9-16-17-5 9-15 16-26 18z') +
      faded(0.5, stroke(shine, 0.8, 'M62 40c3 8 9 16 17 21')),
  ],
  waves: (color, shine) => [
    shape(
      color,
      'M33 72c-3-26 9-41 27-41s30 15 27 41c-1 7 5 11 4 18-1 6 4 9 3 16-1 9-9 13-17 11H43c-8 2-16-2-17-11-1-7 4-10 3-16-1-7 5-11 4-18z',
    ),
    shape(
      color,
      'M38.6 68c-1-21 8-31.5 21-31.5 14 0 22.5 10.5 21.8 31.5-3.4-4-4.4-9-5.4-14-9-1-16.5-5-20.5-11.5-2.5 10-9.5 17.5-16.9 25.5z',
    ) + faded(0.5, stroke(shine, 0.9, 'M55 41c-2 7-6 12-11 17M59 41c4 5 9 8 15 9')),
  ],
  // The arc from 144 to 396 degrees goes past the full circle on purpose: it runs from the lower
  // left over the crown to the lower right, in 15 locks. Sine and cosine simply go round again.
  curls: (color) => [
    locks(color, 60, 66, 27, 32, 144, 396, 8.6) +
      dot(color, 60, 46, 24, 20) +
      both(dot(color, 37, 96, 8.6) + dot(color, 40, 106, 7.7) + dot(color, 35, 84, 9.5)),
    locks(color, 60, 58, 16, 15, 207, 333, 6.6),
  ],
  afro: (color) => [
    locks(color, 60, 59, 25, 26, 162, 378, 9.6) + dot(color, 60, 50, 28, 26),
    shape(color, 'M40 60c1-16 10-22 20-22s19 6 20 22c-4-9-10-13-20-13s-16 4-20 13z'),
  ],
  perm: (color) => [locks(color, 60, 60, 22, 23, 144, 396, 7) + dot(color, 60, 52, 23, 20), locks(color, 60, 60, 18, 17, 198, 342, 5.6)],
  // A full ring of 20 locks with a dot to fill its middle. The band belongs to the front drawing,
  // so that it lies over the hair.
  puff: (color, band) => [
    locks(color, 60, 24, 12, 9, 0, 342, 7.4) + dot(color, 60, 25, 13) + shape(color, pulledBack),
    shape(color, pulledFront) + stroke(band, 3, 'M50 37.5c6-2.5 14-2.5 20 0'),
  ],
  // The parting runs from y 38 to 47.5, just the depth of pulledFront in the middle; if that
  // outline changes, this line has to follow.
  twoPuffs: (color, band) => [
    both(locks(color, 37, 37, 8, 8, 0, 342, 6) + dot(color, 37, 37, 9)) + shape(color, pulledBack),
    shape(color, pulledFront) + faded(0.5, stroke(band, 0.9, 'M60 38v9.5')) + both(stroke(band, 2.6, 'M43.5 45.5c1-2 2.5-3.5 4.5-4.8')),
  ],
  topBun: (color, shine) => [
    dot(color, 60, 29, 11) + shape(color, pulledBack),
    shape(color, pulledFront) + faded(0.6, stroke(shine, 1.2, 'M53 35c4-2 10-2 14 0')),
  ],
  // The tail hangs on the right side only. It is drawn before the back of the hair, which covers
  // its root.
  ponytail: (color, band) => [
    shape(color, 'M68 34c16-10 32 2 30 24-1 14-8 22-4 40-14-4-18-18-15-32 2-12-2-20-11-32z') + shape(color, pulledBack),
    shape(color, pulledFront) + stroke(band, 3, 'M74.5 36.5c2.5 1.3 4.5 3.2 6 5.5'),
  ],
  // Seven ellipses, 9 apart from y 74 to 128, alternate between x 81 and 83 and narrow from 6.6 to
  // 4.2. Being 6.8 high to each side, they overlap without gaps. The last ends at 134.8, where the
  // tie sits at 135.
  sideBraid: (color, shine) => [
    shape(color, pulledBack),
    shape(color, curtains) +
      repeat(7, (index) => dot(color, 81 + (index % 2) * 2, 74 + index * 9, 6.6 - index * 0.4, 6.8)) +
      faded(
        0.55,
        repeat(6, (index) => stroke(shine, 1, `M${78 + index * 0.3} ${80 + index * 9}c3 1 5 3 6 5.5`)),
      ) +
      stroke('#d5533d', 3, 'M78.5 135h6.5'),
  ],
  braids: (color, cord) => {
    // Drawn twice along the same lines: thick in the colour of the hair, then thin and dashed as a
    // cord on top.
    const ropes = 'M37 76c-2 14-2 28-1 44M83 76c2 14 2 28 1 44M44 80c-2 16-2 26-1 36M76 80c2 16 2 26 1 36';
    return [
      shape(color, 'M36 70c-3-26 9-38 24-38s27 12 24 38l1 14H35z') +
        stroke(color, 7, ropes) +
        `<g stroke-dasharray="2.5 3.5" opacity=".55">${stroke(cord, 1, ropes)}</g>`,
      shape(color, 'M39 64c0-18 8-27 21-27s21 9 21 27c-3-9-8-15-21-17-13 2-18 8-21 17z') +
        faded(0.5, stroke(cord, 0.9, 'M60 37v10M52 38.5c-1 3-2 6-2 10M68 38.5c1 3 2 6 2 10M45 43c-1 3-2 6-2 10M75 43c1 3 2 6 2 10')),
    ];
  },
  // The beads are in the front drawing but sit on locks of the back one, the right bead on a
  // mirrored lock. Their places are written out by hand, so they must be moved along with those
  // paths.
  locs: (color, bead) => [
    shape(color, pulledBack) + both(stroke(color, 6.5, 'M39 58c-7 16-8 30-7 46M42 66c-4 16-5 30-3 48M47 74c-2 14-1 24-1 34')),
    stroke(color, 6.5, 'M62 40c-9 0-16 5-19 15-1 4-3 8-5 12M60 40c9 0 15 4 18 14 1 4 2 9 5 13M58 40c-8 3-12 6-15 12M62 40c7 2 12 6 14 11') +
      dot(bead, 32.2, 98, 2.6) +
      dot(bead, 81, 106, 2.6),
  ],
  // The shaved sides have a fixed dark colour, whatever the hair's; only the top takes the given
  // one.
  undercut: (color, shine) => [
    '',
    faded(0.6, shape('#33241f', closeCut)) +
      shape(color, 'M43 53c-4-13 6-23 21-22 15 0 24 11 21.5 26-1 6-3.5 11-7 14 1.5-7 .5-12-2.5-16-10 2-24 1.5-33-2z') +
      faded(0.5, stroke(shine, 1.1, 'M50 48c3-7 9-10 17-9M57 50c4-5 10-7 17-4')),
  ],
  // No hair is drawn here: the first colour is that of the cloth.
  headwrap: (color, second) => [
    shape(color, 'M37 62c-4-20 7-33 23-33s27 13 23 33z') + both(dot(color, 50, 25, 10, 8)) + dot(second, 60, 27, 5.5, 5),
    shape(color, 'M38.2 60c-1-17 8-26 21.8-26s22.8 9 21.8 26c-6-8-13-11.5-21.8-11.5S44.2 52 38.2 60z') +
      stroke(second, 1.6, 'M41 50c6-7 13-10 22-10M80 52c-4-8-10-13-18-16M45 41c4-4 8-6 13-7'),
  ],
  // With the evenodd rule the second outline in the path becomes a hole for the face, x 43 to 77
  // and y 43 to 91. Without the rule the hole would depend on the directions in which the two
  // outlines run. It ends above the chin, so the cloth covers the tip.
  hijab: (color, second) => [
    shape(color, 'M33 66c0-23 10-36 27-36s27 13 27 36c0 14 2 26 8 38H25c6-12 8-24 8-38z'),
    `<path fill-rule="evenodd" fill="${color}" d="M33 66c0-23 10-36 27-36s27 13 27 36c0 14 3 26 9 37-4 16-20 22-36 22s-32-6-36-22c6-11 9-23 9-37zM60 43c-11 0-17 8-17 20 0 16 6 28 17 28s17-12 17-28c0-12-6-20-17-20z"/>` +
      stroke(second, 1.4, 'M41 52c3-9 9-15 19-15M82 66c2 16-4 27-20 31-14 4-24 9-30 14M84 92c-5 12-16 19-32 23'),
  ],
} satisfies Record<string, Hair>;

// ---- Clothes. `skin` shows where they leave the shoulders free.

type Clothes = (color: string, second: string, skin: string) => string;

/**
 * Shoulders and chest, from the opening at the neck (x 51 to 69, y 103) down to the lower edge of
 * the picture.
 */
const body = 'M8 160c0-30 10-44 30-50 6-2 10-4 13-7 3 7 15 7 18 0 3 3 7 5 13 7 20 6 30 20 30 50z';
const neckline = 'M41 109c5 14 33 14 38 0';

/**
 * What comes later in an entry covers what came before, so the body stands first. It takes the
 * main colour except in overalls, where it is the shirt, and in straps, where it is the skin.
 */
export const clothes = {
  tee: (color, seam) => shape(color, body) + stroke(seam, 2, 'M49 106c4 8 18 8 22 0'),
  scoop: (color, seam) => shape(color, body) + stroke(seam, 1.5, neckline),
  vneck: (color, seam) => shape(color, body) + stroke(seam, 2.5, 'M47 106l13 18 13-18'),
  stripes: (color, stripe) => shape(color, body) + stroke(stripe, 3, 'M26 122c20 8 48 8 68 0M18 138c24 8 60 8 84 0M16 153c24 7 64 7 88 0'),
  dotted: (color, spot) =>
    shape(color, body) + dot(spot, 60, 126, 4) + both(dot(spot, 30, 130, 4) + dot(spot, 48, 142, 4) + dot(spot, 30, 152, 4)),
  // Five petals stand 3.4 from the centre, 1.257 radians or a fifth of a circle apart. The heart
  // has the colour of the cloth, so it looks like an opening between them.
  flowers: (color, petal) =>
    shape(color, body) +
    each(
      '60,128 34,128 86,126 47,146 74,146 22,148 98,148',
      (x, y) => repeat(5, (n) => dot(petal, x + 3.4 * Math.cos(n * 1.257), y + 3.4 * Math.sin(n * 1.257), 2.5)) + dot(color, x, y, 1.7),
    ),
  buttons: (color, seam) =>
    shape(color, body) + stroke(seam, 1.5, 'M60 112v48') + dot('#f4efe4', 60, 124, 1.8) + dot('#f4efe4', 60, 138, 1.8),
  // The seam begins at y 119, just below the point at (60, 118) where the two halves of the collar
  // meet.
  shirt: (color, seam) =>
    shape(color, body) +
    stroke(seam, 1.4, 'M60 119v41') +
    dot(seam, 60, 130, 1.5) +
    dot(seam, 60, 144, 1.5) +
    both(`<path d="M50.5 101l9.5 17-11 8-7-17z" fill="${color}" stroke="${seam}" stroke-width="1.4" stroke-linejoin="round"/>`),
  // The lapels are thin black at a quarter of its strength, which gives a darker shade on whatever
  // colour lies beneath.
  blazer: (color, blouse) =>
    shape(color, body) +
    shape(blouse, 'M46 107.2l5-4.2c3 7 15 7 18 0l5 4.2L60 158z') +
    both(faded(0.25, stroke('#000', 1.6, 'M45.5 107l-6 13 6 4-3 5 17.5 29'))),
  hoodie: (color, cord) =>
    shape(color, body) +
    both(
      `<path d="M60 122c-12-1-22-7-22-13 0-5 5-9 12-11 0 8 4 14 10 17z" fill="${color}" stroke="#000" stroke-opacity=".22" stroke-width="1.4"/>`,
    ) +
    both(stroke(cord, 1.8, 'M54 121v14')),
  overalls: (color, shirt) =>
    shape(shirt, body) +
    shape(color, 'M40 132h40v28H40z') +
    both(shape(color, 'M33 111.5l7-3 5 26-4 1z') + dot('#f6d04d', 43, 135, 2.2)) +
    faded(0.25, stroke('#000', 1.3, 'M51 142h18v9H51z')),
  // The only clothes that use the skin colour: shoulders first, then the cloth over them from
  // about y 136 down.
  straps: (color, seam, skin) =>
    shape(skin, body) +
    shape(color, 'M24 160c2-10 5-18 12-24 14 5 34 5 48 0 7 6 10 14 12 24z') +
    both(stroke(color, 4.5, 'M38 138c1-10 2-18 4-28')) +
    stroke(seam, 1.4, 'M37 139c14 5 32 5 46 0'),
  jersey: (color, band) => shape(color, body) + shape(band, 'M22 119l9-6 66 47H70z') + stroke(band, 2.4, 'M47 106l13 14 13-14'),
  turtleneck: (color, seam) =>
    shape(color, body) +
    `<rect x="49" y="95" width="22" height="14" rx="4" fill="${color}"/>` +
    stroke(seam, 1.3, 'M50 108c5 3 15 3 20 0M50 98.5c5 2.5 15 2.5 20 0'),
  // Eleven beads from x 40 to 80. The half wave of the sine hangs them from y 108.5 at both ends
  // to 117.5 at the sixth.
  beads: (color, bead) => shape(color, body) + repeat(11, (n) => dot(bead, 40 + n * 4, 108.5 + 9 * Math.sin((n * Math.PI) / 10), 2.3)),
  jacket: (color, shirt) =>
    shape(color, body) +
    shape(shirt, 'M47 106.8l4-3.8c3 7 15 7 18 0l4 3.8-4 53.2H51z') +
    both(
      `<path d="M47.5 104l-8 8 8 12 3.5-6z" fill="${color}" stroke="#000" stroke-opacity=".25" stroke-width="1.2"/>` +
        faded(0.4, stroke('#fff', 1.1, 'M46 126l2.5 34')),
    ),
} satisfies Record<string, Clothes>;

// ---- What lies on the skin: drawn beneath eyes, mouth and hair.

type Extra = (color: string, jaw: string) => string;

/**
 * The right half, from the temple along the jaw to the chin and back beneath the cheek. It relies
 * on jaws being relative path data that ends 20 to the left, at x 60. The step to x 59 makes the
 * halves overlap, so that no seam shows in the middle.
 */
const halfBeard = (jaw: string) => `M80 62${jaw}h-1V74h1c3.6 0 7.6 1 10.6 3 4-1 6-4 9-9z`;
/** A little thicker than the skin. */
const beard: Extra = (color, jaw) => both(shape(color, halfBeard(jaw)) + stroke(color, 1.2, halfBeard(jaw)));

/**
 * Only beard, stubble and longBeard need the jaw; the others stand in the same place on every
 * face.
 */
export const marks = {
  // Four dots are written and eight appear, as they are mirrored.
  freckles: (color) => both(each('46,71 49,73 51.5,70.5 47.5,75', (x, y) => dot(color, x, y, 0.8))),
  blush: (color) => faded(0.28, both(dot(color, 47, 74, 4.4, 3))),
  wrinkles: (color) =>
    both(stroke(color, 1, 'M45 63.5l-2.6-1.4M45 66l-2.8.2M52.5 73.5c-1.8 1.6-2.8 3.6-3 6')) + stroke(color, 0.9, 'M53 51.5c4-1 10-1 14 0'),
  paint: (color) => both(stroke(color, 1.7, 'M43 71.5l9 1.6M43.5 75l7.5 1.4')),
  beard,
  // The outline of the beard without its thickening line, at a fifth of the strength.
  stubble: (color, jaw) => faded(0.2, both(shape(color, halfBeard(jaw)))),
  longBeard: (color, jaw) =>
    beard(color, jaw) + shape(color, 'M41.5 76c1 8 1 14 3.5 20 3 8 9 14 15 14s12-6 15-14c2.5-6 2.5-12 3.5-20l-18.5 8z'),
  goatee: (color) => shape(color, 'M52 84c4 3.5 12 3.5 16 0 1 6-3 11-8 11s-9-5-8-11z') + stroke(color, 2.2, 'M52.5 77.5c3-2 12-2 15 0'),
  moustache: (color) => shape(color, 'M60 74.5c3.5-1.6 8.5.2 11 4.5-4 1.2-8 .9-11-.8-3 1.7-7 2-11 .8 2.5-4.3 7.5-6.1 11-4.5z'),
} satisfies Record<string, Extra>;

// ---- What people wear on the head: drawn last.

export const accessories = {
  studs: (color) => both(dot(color, 39, 76.5, 2.2)),
  hoops: (color) => both(`<circle cx="38.5" cy="79.5" r="4.6" fill="none" stroke="${color}" stroke-width="1.5"/>`),
  drops: (color) => both(dot(color, 39, 75.5, 1.4) + shape(color, 'M39 77c2 4 3 6 3 8a3 3 0 0 1-6 0c0-2 1-4 3-8z')),
  feathers: (color) =>
    both(dot('#f6d04d', 39, 75.5, 1.5) + shape(color, 'M39 77c4 5 4 12 0 19-4-7-4-14 0-19z') + stroke('#fff', 0.7, 'M39 79v14')),
  // Lens and side piece are mirrored. The bridge, from x 57.5 to 62.5, crosses the middle and is
  // drawn once.
  glasses: (color) =>
    both(stroke(color, 1.6, 'M49.5 59.5h3a5 5 0 0 1 5 5v1a5 5 0 0 1-5 5h-3a5 5 0 0 1-5-5v-1a5 5 0 0 1 5-5zM44.5 63l-4-1')) +
    stroke(color, 1.6, 'M57.5 64c1.5-1.2 3.5-1.2 5 0'),
  roundGlasses: (color) =>
    both(
      `<circle cx="51" cy="65" r="6.8" fill="#fff" fill-opacity=".18" stroke="${color}" stroke-width="1.5"/>` +
        stroke(color, 1.5, 'M44.2 64l-3.8-1'),
    ) + stroke(color, 1.5, 'M57.8 64c1.3-1 3.1-1 4.4 0'),
  catGlasses: (color) =>
    both(stroke(color, 1.9, 'M57.5 62c.8 5-1.8 8.5-6 8.5-4.5 0-7-3-8.5-10 5-1.6 10-1.3 14.5 1.5z')) +
    stroke(color, 1.6, 'M57.8 63.5c1.3-1 3.1-1 4.4 0'),
  sunglasses: (color) =>
    both(shape(color, 'M43.5 60.5c5-1.2 10-1.2 14.5 0 .4 6-2 10-6.5 10-5 0-7.6-4-8-10z')) +
    stroke(color, 1.8, 'M57 61.5h6M43.5 62l-3.5-.6M76.5 62l3.5-.6') +
    faded(0.35, both(stroke('#fff', 1.3, 'M47 63c.4 2 1 3.4 2 4.4'))),
  // Sits at x 63 and is not mirrored, so it is on one side only.
  noseRing: (color) => `<circle cx="63" cy="73" r="1.6" fill="none" stroke="${color}" stroke-width="1"/>`,
  // Five petals round (79, 49), by the right temple, with the same fifth of a circle between them
  // as on the flowered clothes.
  flower: (color) =>
    repeat(5, (n) => dot(color, 79 + 4.6 * Math.cos(n * 1.257), 49 + 4.6 * Math.sin(n * 1.257), 3.6)) + dot('#f6d04d', 79, 49, 2.6),
  headband: (color) => stroke(color, 4.5, 'M40.5 53c4-9 11-12.5 19.5-12.5S75.5 44 79.5 53'),
  // The peak is filled twice with the same path, first in the colour and then in faint black,
  // which makes it darker than the crown without a second colour. Both copies of the path must
  // stay alike.
  cap: (color) =>
    shape(color, 'M38 54c-1-16 8-24 22-24s23 8 22 24c-14-5-30-5-44 0z') +
    faded(0.28, stroke('#000', 1, 'M60 30v20')) +
    `<path d="M41 53c6-5 14-6.5 24-6 13 .6 25 4 33 11-10 2-21 .5-31-1-9-1.4-18-2-26-4z" fill="${color}"/>` +
    faded(0.25, shape('#000', 'M41 53c6-5 14-6.5 24-6 13 .6 25 4 33 11-10 2-21 .5-31-1-9-1.4-18-2-26-4z')),
  beanie: (color) =>
    shape(color, 'M38.5 52c-2-16 7-25 21.5-25s23.5 9 21.5 25z') +
    dot('#f4efe6', 60, 25, 5.5) +
    `<rect x="36.5" y="46" width="47" height="9.5" rx="4.5" fill="${color}"/>` +
    faded(0.25, stroke('#000', 1.2, 'M44 48v6M50 48v6M56 48v6M62 48v6M68 48v6M74 48v6')),
  // Only the straw takes the given colour; the band and the lines of the weave are fixed.
  strawHat: (color) =>
    dot(color, 60, 48, 37, 7.5) +
    shape(color, 'M41 47c-1-15 6-22 19-22s20 7 19 22z') +
    stroke('#a5402f', 4, 'M41.5 44.5c10 3.5 27 3.5 37 0') +
    faded(0.3, stroke('#7a5320', 1, 'M28 49c18 7 46 7 64 0M45 33c9 3 21 3 30 0')),
  leatherHat: (color) =>
    shape(color, 'M29 57c-3-20 11-32 31-32s34 12 31 32c-8-6-19-8-31-8s-23 2-31 8z') +
    faded(0.35, stroke('#2b140a', 1.3, 'M33 50c7-5 16-6.5 27-6.5s20 1.5 27 6.5')) +
    both(dot('#f1d9a2', 42, 39, 2)) +
    shape('#f1d9a2', 'M60 28l1.7 3.6 3.9.5-2.9 2.7.8 3.9-3.5-1.9-3.5 1.9.8-3.9-2.9-2.7 3.9-.5z'),
  headphones: (color) =>
    stroke(color, 3.6, 'M37.5 66c-3-22 7-34 22.5-34s25.5 12 22.5 34') +
    both(`<rect x="33.5" y="61" width="8" height="16" rx="4" fill="${color}"/>`),
  hearingAid: (color) => stroke(color, 2.2, 'M81.5 62c2.6 1.4 3.2 5 1.6 8.5') + dot(color, 80.4, 70.5, 1.5),
} satisfies Record<string, Extra>;

// ---- What is behind people.

type Backdrop = (color: string, second: string, third: string) => string;

/**
 * Covers the whole picture, so each backdrop has to begin with it; anything drawn earlier would
 * vanish.
 */
const sky = (color: string) => `<rect width="120" height="160" fill="${color}"/>`;
/**
 * Six leaves, each 50 long before scaling, spread from -79 to 76 degrees in steps of 31. SVG
 * applies the transforms from right to left: a leaf is scaled and turned about its foot, and then
 * moved into place.
 */
const fan = (color: string, x: number, y: number, size: number) =>
  repeat(
    6,
    (n) =>
      `<path transform="translate(${x} ${y}) rotate(${n * 31 - 79}) scale(${size})" fill="${color}" d="M0 0c6-14 6-34 0-50-6 16-6 36 0 50z"/>`,
  );

/**
 * Backdrops that need only two colours leave the third unused.
 */
export const backdrops = {
  // The middle, x 40 to 80, keeps the first colour, just where the head stands.
  stripes: (color, second) => sky(color) + shape(second, 'M0 0h40v160H0zM80 0h40v160H80z'),
  halo: (color, second) => sky(color) + dot(second, 60, 70, 50),
  rings: (color, second, third) => sky(color) + dot(second, 60, 64, 54) + dot(third, 60, 64, 42),
  arches: (color, second) => sky(color) + both(`<rect x="10" y="14" width="46" height="70" rx="23" fill="${second}"/>`),
  clouds: (color, second) => sky(color) + dot(second, 18, 120, 30) + dot(second, 104, 112, 34),
  zigzag: (color, second) => sky(color) + shape(second, 'M0 160V96l30-24 30 24 30-24 30 24v64z'),
  leaves: (color, second, third) => sky(color) + fan(second, 20, 90, 1.3) + fan(third, 112, 70, 1.2),
  garden: (color, second, third) => sky(color) + fan(second, 108, 120, 1.5) + fan(third, 8, 96, 1.5),
  beach: (color, sun, sea) =>
    sky(color) +
    dot(sun, 88, 40, 34) +
    shape(sea, 'M0 118c30-10 80-10 120 0v42H0z') +
    faded(0.3, stroke('#fff', 2, 'M0 128c34-8 84-8 120 0')),
  horizon: (color, sun, sea) =>
    sky(color) + shape(sea, 'M0 100h120v60H0z') + faded(0.35, stroke('#fff', 2, 'M0 100h120')) + dot(sun, 24, 34, 13),
  hills: (color, second, third) =>
    sky(color) +
    shape(second, 'M-6 100C4 60 14 40 24 40s16 26 26 60zM62 100c8-16 20-26 34-28 12-2 20 4 30 14v14z') +
    shape(third, 'M0 96h120v64H0z'),
  // Six waves, 26 apart. Each runs from x -10 to 130 in four pieces of 35, so that its round ends
  // lie outside the picture.
  pavement: (color, wave) =>
    sky(color) + repeat(6, (n) => stroke(wave, 8, `M-10 ${14 + n * 26}c12-14 24-14 35 0s23 14 35 0 23-14 35 0 23 14 35 0`)),
  // The farther row of buildings comes first, and the nearer one is drawn over it.
  skyline: (color, second, third) =>
    sky(color) +
    shape(second, 'M0 160V58h14V40h16v30h12V28h16v50h10V46h18v-12h14v32h20v94z') +
    shape(third, 'M0 160V92h20V72h14v30h52V78h16v18h18v64z'),
  tiles: (color, second) =>
    sky(color) +
    repeat(30, (n) => {
      // Five columns 30 apart and six rows 32 apart: tile 7 has remainder 2 and row 1, so it
      // stands at (60, 32). The star is centred in the space to the lower right of the dot, here
      // at (75, 48).
      const [x, y] = [(n % 5) * 30, Math.floor(n / 5) * 32];
      return dot(second, x, y, 5) + shape(second, `M${x + 15} ${y + 4}c3 7 5 9 12 12-7 3-9 5-12 12-3-7-5-9-12-12 7-3 9-5 12-12z`);
    }),
  flags: (color, second, third) =>
    sky(color) +
    repeat(3, (row) => {
      // The three cords hang at y 20, 52 and 84.
      const y = 20 + row * 32;
      // Adding the row to the index shifts the colours by one from cord to cord, so flags below
      // each other differ.
      const colors = [second, third, '#f7f1e3'];
      // The sine follows the sag of the cord, so that the flags hang from it. The middle one, n =
      // 3, gets the full 6.6, close to the 6.75 by which the curve itself sinks.
      const hang = (n: number) => `M${3 + n * 17} ${y + 1 + 6.6 * Math.sin(((n + 0.6) * Math.PI) / 7.2)}h11v15l-5.5-5-5.5 5z`;
      return stroke('#fff', 0.8, `M0 ${y}c40 9 80 9 120 0`) + repeat(7, (n) => shape(colors[(n + row) % 3] ?? second, hang(n)));
    }),
  cactus: (color, sun, green) =>
    sky(color) +
    dot(sun, 92, 44, 15) +
    stroke(green, 9, 'M18 130V44M18 84H6V62M18 96h13V70') +
    stroke(green, 8, 'M106 130V78M106 104h-11V88') +
    shape(green, 'M0 122c40-8 80-8 120 0v38H0z'),
  pines: (color, second) =>
    sky(color) +
    each('16,50 102,31', (x, y) => {
      // Drawn round the origin, with the top of the trunk at (0, 0), so that one drawing serves
      // both places.
      const tree =
        stroke(second, 4, 'M0 0v140M0 30c-10-1-16-6-19-14M0 30c10-1 16-6 19-14') +
        each('0,0 -19,12 19,12', (tx, ty) => dot(second, tx, ty, 14, 6));
      return `<g transform="translate(${x} ${y})">${tree}</g>`;
    }),
  // Multiplying and taking the remainder scatters the scraps without chance: number 3 lands at x
  // 167 % 120 = 47 and y 87. The y stays below 112, which keeps the bottom of the picture free.
  confetti: (color, second, third) =>
    sky(color) +
    repeat(
      26,
      (n) =>
        `<rect transform="translate(${(n * 53 + 8) % 120} ${(n * 29) % 112}) rotate(${n * 40})" width="7" height="3.6" rx="1" fill="${[second, third, '#fff'][n % 3]}"/>`,
    ),
  houses: (color, second, third) =>
    sky(color) +
    shape(second, 'M0 160V62l16-12 16 12v98zM88 160V54l16-12 16 12v106z') +
    shape(third, 'M28 160V78h18v82zM72 160V70h20v90z') +
    faded(0.75, shape('#fff', 'M11 70a5 5 0 0 1 10 0v12H11zM99 64a5 5 0 0 1 10 0v12H99z')),
  // The index gives the blossoms radii of 6, 7 and 8 in turn.
  blossom: (color, branch, petal) =>
    sky(color) +
    stroke(branch, 3.4, 'M-4 100C14 74 20 50 44 26M16 64C14 50 10 40 2 34M124 92C110 70 104 50 84 20M104 60c2-12 8-18 18-22') +
    each('44,24 34,36 24,50 4,34 12,44 12,72 84,20 92,34 102,50 118,38 110,70 30,24 98,22', (x, y, n) => dot(petal, x, y, 6 + (n % 3))),
  // Four columns 30 apart and six rows 28 apart: ring 5 is centred at (45, 42). With its line a
  // ring reaches 12.5 from its centre, so neighbours stay apart.
  lattice: (color, second) =>
    sky(color) +
    repeat(
      24,
      (n) =>
        `<circle cx="${(n % 4) * 30 + 15}" cy="${Math.floor(n / 4) * 28 + 14}" r="10" fill="none" stroke="${second}" stroke-width="5"/>`,
    ),
} satisfies Record<string, Backdrop>;
