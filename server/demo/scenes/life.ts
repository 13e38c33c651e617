/*
 * Builds SVG scenes out of strings. Each scene has defaults for its options and hands its pieces
 * to portrait, landscape or square in painting order, so a later piece covers an earlier one and
 * moving an argument changes what is hidden. The backgrounds show the space to fill: 400 by 500,
 * 600 by 400 and 400 by 400. Many things are drawn around a zero point of their own and placed
 * with `at`, while people, cats and pots are given their place directly. Variety comes from
 * indexes and options such as `seed`, passed to `chance` and `oneOf`; the scenes share no state.
 */
import {
  at,
  bright,
  bulbs,
  chance,
  type Drawing,
  glow,
  landscape,
  oneOf,
  portrait,
  pot,
  shadow,
  square,
  stones,
  tiles,
  times,
} from './brushes';
import { bird, cat, neighbour, person } from './figures';
import { sign } from './letters';

/**
 * The middle of the head is the zero point, so x and y place the head; the stem rises 28 from
 * there before the flag bends off.
 */
export const note = (x: number, y: number, color: string, size = 1) =>
  at(
    x,
    y,
    `<ellipse rx="7" ry="5" transform="rotate(-20)" fill="${color}"/>
      <path d="M6-2v-28q4 8 12 9" fill="none" stroke="${color}" stroke-width="3"/>`,
    size,
  );

/** Somebody plays on the pavement; the cat has the best seat. */
export function musician({
  plays = 'sanfona' as 'sanfona' | 'violao' | 'pandeiro',
  wall = '#efc987',
  top = '#fbf4e8',
  figure = 3,
} = {}): Drawing {
  // The entries are functions, so only the chosen instrument is built, by the call that closes the
  // table. They are drawn in the units of a person placed at 0, 0 with size 1, and have to be
  // scaled together with that person. In the sanfona the pleats run from -10 to 10 and exactly
  // fill the space between the two red ends.
  const instrument = {
    sanfona: () =>
      `<path d="M-22-66h12v28h-12z" fill="#e2483d"/><path d="M10-66h12v28h-12z" fill="#e2483d"/>
        <path d="M-10-64l4 3 3-3 3 3 3-3 3 3 4-3v24l-4 3-3-3-3 3-3-3-3 3-4-3z" fill="#fbf4e8"/>
        <path d="M-6-61v24M-3-64v24M0-61v24M3-64v24M6-61v24" stroke="#b93227" stroke-width="1"/>
        <path d="M13-62v20M-14-62v20" stroke="#fff" stroke-width="4" stroke-dasharray="2.5 1.5"/>`,
    // Neck and body are drawn flat along x and then turned together by -24 degrees, which lifts
    // the neck on the right. The body covers the near end of the neck, and the string lies over
    // both.
    violao: () =>
      `<g transform="translate(-2 -52) rotate(-24)"><path d="M10-3h36v6h-36z" fill="#7a4a2c"/><path d="M44-5h9v10h-9z" fill="#4a2c1a"/>
        <path d="M-20 0q0-12 12-12 6 0 9 4 4-6 10-5 7 2 7 13t-7 13q-6 1-10-5-3 4-9 4-12 0-12-12z" fill="#d98a45"/>
        <circle cx="4" r="5" fill="#4a2c1a"/><path d="M-12 0h58" stroke="#fbf4e8" stroke-width=".8"/></g>`,
    // The five small discs sit on the rim of radius 15, 1.257 radians or a fifth of a turn apart.
    // For i = 1 that gives about 4.6, 14.3; a sixth would fall back on the first.
    pandeiro: () =>
      `<g transform="translate(10 -58)">
        <circle r="15" fill="#f0e2c2" stroke="#c0392b" stroke-width="4"/>
        ${times(5, (i) => `<circle cx="${15 * Math.cos(i * 1.257)}" cy="${15 * Math.sin(i * 1.257)}" r="3" fill="#e8c24a"/>`)}</g>`,
  }[plays]();
  // Both pots stand at y 221, on the sill that begins at 220. The pale band from 404 to 412 covers
  // the seam between tiles and paving. The shadow goes in before the stool and the player, so that
  // they stand on it. Player and instrument are joined into one string, which gives them the same
  // scale of 3.1 and keeps the instrument in front of the body.
  return portrait(
    `<rect width="400" height="500" fill="${wall}"/><path d="M400 0v420L170 0z" fill="#fff3d0" opacity=".25"/>`,
    `<rect x="34" y="66" width="104" height="154" fill="#fbf3e4"/><rect x="44" y="76" width="84" height="134" fill="#35505c"/>
      <path d="M86 76v134M44 140h84" stroke="#fbf3e4" stroke-width="5"/><path d="M26 220h120v10H26z" fill="#fbf3e4"/>`,
    pot(66, 221, 0.9, 1),
    pot(108, 221, 0.8, 0, '#5f8fb5'),
    tiles(0, 286, 400, 126),
    stones(410, 90),
    `<rect y="404" width="400" height="8" fill="#fbf3e4"/>`,
    shadow(214, 468, 84, 9),
    `<path d="M176 420h76v10h-76zM184 430l-8 38M244 430l8 38" stroke="#7a4a2c" stroke-width="7" fill="#9a5a32"/>`,
    at(
      214,
      466,
      person(0, 0, 1, {
        pose: 'hold',
        top,
        bottom: '#38507a',
        skin: figure,
        hair: oneOf(['hat', 'afro', 'bun', 'hat', 'cap'] as const, figure),
      }) +
        instrument +
        '<path d="M-11-54q-4 6-8 2M11-54q4 6 8 2" stroke="none" fill="none"/>',
      3.1,
    ),
    at(
      86,
      446,
      `<ellipse rx="46" ry="9" fill="#5f3820"/>
        <path d="M-26-2q0-26 26-26t26 26z" fill="#9a5a32" transform="scale(1 -1) translate(0 -8)"/>
        <ellipse cy="-4" rx="34" ry="8" fill="#3b2417"/><g fill="#f2c94c"><circle cx="-10" cy="-6" r="5"/><circle cx="4" cy="-4" r="5"/>
        <circle cx="15" cy="-7" r="5"/></g><path d="M-22-9l14-6 4 6-14 6z" fill="#7fae6a"/>`,
    ),
    cat(346, 474, 1.7, '#3a3a42'),
    note(318, 200, '#e2483d', 1.2),
    note(350, 140, '#2f7f86', 0.9),
    note(286, 120, '#2f6fc0', 0.8),
  );
}

/** The last song, seen from the middle of the crowd. */
export function concert({ colors = ['#e2483d', '#8d5aa8'], seed = 0, tall = false } = {}): Drawing {
  // Width and bottom are the only difference between the two formats; the stage, the players, the
  // beams and the crowd are placed from them.
  const width = tall ? 400 : 600;
  const bottom = tall ? 500 : 400;
  const middle = width / 2;
  // The edge of the stage, at 370 when tall and 270 when wide. The 130 below it is kept for the
  // crowd.
  const floor = bottom - 130;
  // A triangle with its tip in the middle of one sixth of the width, just under the rig that ends
  // at 42. The base is 110 wide and swings with `chance`, where 0.5 means no swing: beam 0 on the
  // wide stage then goes from x 50 to a base between 4 and 114. The base lies 20 below the stage
  // edge, so the stage, painted later, hides the cut. Low opacity lets crossing beams mix.
  const beam = (i: number) =>
    `<path d="M${(i + 0.5) * (width / 6)} 44L${(i + 0.5) * (width / 6) + 190 * (chance(i, seed) - 0.5) - 46} ${floor + 20}h110z"
        fill="${oneOf([...colors, '#ffdf8e'], i)}" opacity=".34"/>`;
  // One person in the crowd, in rows of eleven. They turn their backs and wear nearly black
  // colours, so they read as dark shapes against the light. `seed` changes pose and height; hair
  // and clothes depend on i alone.
  const hands = (i: number) => {
    // Eleven people in steps of a tenth of the width reach from edge to edge, and the second row
    // moves 22 to the right to fill the spaces in the first. With a width of 600, i = 12 is column
    // 1 of row 1: 60 + 22 - 8 = 74.
    const x = (i % 11) * (width / 10) + 22 * (Math.floor(i / 11) % 2) - 8;
    // The figures are placed below the lower edge of the picture, so that only their upper part
    // shows. The second row stands 26 lower, and `chance` lifts each person a little to break the
    // line.
    const y = bottom + 46 + Math.floor(i / 11) * 26 - 10 * chance(i, seed);
    return person(x, y, 1.35, {
      pose: oneOf(['cheer', 'wave', 'dance'] as const, i + seed),
      back: true,
      skin: 4,
      top: oneOf(['#241b3f', '#2f2450', '#1c1733'], i),
      hairColor: '#120e22',
      bottom: '#1c1733',
      hair: oneOf(['short', 'afro', 'bun', 'long'] as const, i),
    });
  };
  // A list, because both formats spread the same pieces; the background of 600 by 500 is large
  // enough for either. `colors` is read by position: the first entry paints the stage edge, the
  // second the foot of the gradient. Rounding up gives the rig 14 zigzags at width 400, where 13
  // would stop at 390. The left player's instrument is a separate piece, so both must keep the
  // same middle - 120. The small lights use the fixed numbers 4, 5 and 6 instead of `seed`, so
  // another seed leaves them where they are.
  const art = [
    `<defs><linearGradient id="show" x1="0" y1="0" x2="0" y2="1"><stop stop-color="#150f2e"/><stop offset="1" stop-color="${colors[1]}"/>
      </linearGradient></defs><rect width="600" height="500" fill="url(#show)"/>`,
    `<path d="M0 30h600v12H0z" fill="#2b2448"/>
      ${times(Math.ceil(width / 30), (i) => `<path d="M${i * 30} 30l15 12 15-12" stroke="#4a4070" stroke-width="2" fill="none"/>`)}`,
    times(6, beam),
    glow(middle, floor - 60, 130, '#ffd9a0'),
    `<rect y="${floor}" width="600" height="60" fill="#2b1f45"/><rect y="${floor}" width="600" height="6" fill="${colors[0]}"/>`,
    person(middle - 120, floor + 2, 1.35, { pose: 'hold', top: colors[0], skin: 2, hair: 'afro' }),
    `<g transform="translate(${middle - 120} ${floor - 68}) rotate(-24) scale(1.2)"><path d="M10-2.5h34v5h-34z" fill="#fbf4e8"/>
      <path d="M-16-11l22 3 10-5-4 12 4 12-10-5-22 3q-6-10 0-20z" fill="#2f7f86"/></g>`,
    person(middle, floor + 2, 1.7, { pose: 'dance', top: '#f7c531', bottom: '#e2483d', wears: 'skirt', skin: 3, hair: 'long' }),
    `<path d="M${middle - 38} ${floor + 2}v-128l-8-8" stroke="#aab3b6" stroke-width="3.5" fill="none"/>`,
    at(
      middle + 120,
      floor + 2,
      `<circle cx="-2" cy="-24" r="24" fill="#fbf4e8" stroke="#e2483d" stroke-width="5"/>
        <path d="M-44-44h30v20h-30zM14-46h30v22h-30z" fill="#2f7f86"/>
        <path d="M-54-66h34M24-70h34" stroke="#f2c94c" stroke-width="5" stroke-linecap="round"/>`,
    ),
    person(middle + 118, floor - 14, 1.15, { pose: 'dance', top: '#fbf4e8', skin: 4, hair: 'short' }),
    times(
      44,
      (i) =>
        `<circle cx="${width * chance(i, 4)}" cy="${60 + (floor - 80) * chance(i, 5)}" r="${1 + 2 * chance(i, 6)}"
            fill="${oneOf(['#ffe9ab', colors[0] ?? '#fff', '#fff'], i)}" opacity=".7"/>`,
    ),
    times(22, hands),
  ];
  return tall ? portrait(...art) : landscape(...art);
}

/** A balcony where everything grows, and something watches. */
export function garden({ wall = '#e9a08a', seed = 0, night = false } = {}): Drawing {
  // A pot on a cord from the top edge, with its rim at `drop`. The nine leaves start 12 below the
  // rim and are painted before the pot, which hides their roots. n - 4 runs from -4 to 4 and fans
  // them out: n = 0 ends 52 to the left, n = 4 falls straight down, n = 8 ends 52 to the right.
  // They drop at least 54, well past the pot's depth of 28, and i + seed gives each pot its own
  // lengths.
  const hanging = (x: number, drop: number, i: number) =>
    `<path d="M${x} 0V${drop}" stroke="#7a5a3c" stroke-width="2.5"/>
      ${times(
        9,
        (n) => `<path d="M${x} ${drop + 12}q${(n - 4) * 12} 8 ${(n - 4) * 13} ${54 + 26 * chance(n, i + seed)}"
            stroke="${n % 2 ? '#4f8a69' : '#35704f'}" stroke-width="6" fill="none"
            stroke-linecap="round"/>`,
      )}<path d="M${x - 26} ${drop}h52q-2 28-26 28t-26-28z"
        fill="${oneOf(['#c9754b', '#5f8fb5', '#f0e6d2'], i)}"/>`;
  // One leaf, growing upwards from the foot of its stem at 0, 0. That foot is what x and y place,
  // and it has to end up behind the big pot: the calls below use y 470 to 476, and the pot painted
  // after them covers 440 to 500.
  const monstera = (x: number, y: number, size: number, turn: number) =>
    at(
      x,
      y,
      `<path d="M0 0Q-6-30 0-58" stroke="#2f6f4c" stroke-width="4" fill="none"/>
        <path d="M0-40Q-44-52-38-92Q-20-116 0-112Q20-116 38-92Q44-52 0-40z" fill="#3f7f5c"/>
        <path d="M-37-80l22 6M-31-60l18-1M37-80l-22 6M31-60l-18-1" stroke="#2a5f44" stroke-width="4" stroke-linecap="round"/>
        <path d="M0-44v-62" stroke="#6ba583" stroke-width="2.5"/>`,
      size,
      turn,
    );
  // The six pots go from x 56 to 346 in steps of 58 and stand at y 300, the top of the shelf. The
  // night veil has to follow the whole balcony to darken it evenly, and the bulbs follow the veil
  // so that they keep their full colour. By day that entry is an empty string.
  return portrait(
    `<rect width="400" height="500" fill="${wall}"/><path d="M400 0v360L140 0z" fill="#fff3d0" opacity=".25"/>`,
    hanging(70, 46, 0),
    hanging(200, 20, 1),
    hanging(330, 60, 2),
    `<rect x="22" y="300" width="356" height="9" fill="#9a6a3c"/><path d="M50 309v34M350 309v34" stroke="#7a4a2c" stroke-width="5"/>`,
    times(6, (i) =>
      pot(56 + i * 58, 300, 1 + 0.25 * chance(i, seed), (i + seed) % 3, oneOf(['#c9754b', '#5f8fb5', '#f0e6d2', '#e8833a'], i + seed)),
    ),
    tiles(0, 420, 400, 84, ['#2f7f86', '#67aab0']),
    monstera(96, 470, 1.5, -22),
    monstera(150, 474, 1.7, 8),
    monstera(70, 476, 1.2, -52),
    `<path d="M56 440h130l-16 60H72z" fill="#c9754b"/><rect x="48" y="432" width="146" height="18" rx="3" fill="#b9653f"/>`,
    // Two eyes in the leaves: the gardener.
    `<path d="M282 462q-10-66 34-66t34 66v38h-68z" fill="#3a3a42"/><path d="M288 414l2-32 20 18h14l20-18 2 32z" fill="#3a3a42"/>
      <g fill="#d8e07a"><ellipse cx="304" cy="418" rx="7" ry="8"/><ellipse cx="328" cy="418" rx="7" ry="8"/></g><g fill="#1d1f18">
      <ellipse cx="304" cy="418" rx="2.2" ry="7"/><ellipse cx="328" cy="418" rx="2.2" ry="7"/></g>
      <path d="M312 428h8l-4 4z" fill="#e8a0a0"/>`,
    pot(252, 498, 1.7, 1, '#5f8fb5'),
    pot(378, 500, 1.6, 0),
    night ? `<rect width="400" height="500" fill="#131b3d" opacity=".45"/>${bulbs(20, 26, 400)}` : '',
  );
}

/** The chair, the mirror and all the news of the street. */
export function salon({ wall = '#e8c1b4', color = '#0f766e', visitor = 0 } = {}): Drawing {
  // The dark tiles lie in two rows of six, 72 apart, with the second row moved by 36 to make a
  // checkerboard: i = 7 lands at 108, 370. The nine lamps follow the mirror's arch around 200,
  // 118. Their angle goes from π to 2π, which is the upper half because y grows downwards: i = 0
  // is at 100, 118 and i = 4 at 200, 18. The customer is seen from the back, so the chair is
  // painted after the person and covers the body. `visitor + 3` gives the hairdresser a different
  // number from the customer.
  return square(
    `<rect width="400" height="400" fill="${wall}"/>`,
    tiles(0, 300, 400, 42, ['#0f766e', '#67aab0']),
    `<rect y="340" width="400" height="60" fill="#fbf4e8"/>
      ${times(12, (i) => `<path d="M${(i % 6) * 72 + (i > 5 ? 36 : 0)} ${i > 5 ? 370 : 340}h36v30h-36z" fill="#3b4a54"/>`)}`,
    `<rect x="112" y="30" width="176" height="190" rx="88" fill="#d6a93a"/>
      <rect x="121" y="39" width="158" height="172" rx="79" fill="#cfe3e6"/>
      <path d="M140 150L232 44h24L142 178z" fill="#fff" opacity=".5"/>`,
    times(
      9,
      (i) =>
        `<circle cx="${200 + 100 * Math.cos(Math.PI * (1 + i / 8))}" cy="${118 + 100 * Math.sin(Math.PI * (1 + i / 8))}" r="8"
            fill="#fff0bd"/>`,
    ),
    `<rect x="40" y="236" width="320" height="10" fill="#9a6a3c"/>`,
    at(
      64,
      236,
      times(4, (i) => `<path d="M${i * 20} 0v-${26 + 8 * (i % 2)}q0-6 4-6v-8h6v8q4 0 4 6V0z" fill="${oneOf(bright, i + visitor)}"/>`),
    ),
    at(
      276,
      236,
      `<path d="M0 0v-30h34V0z" fill="#8fb9c9"/><path d="M7-30l-4-26M14-30v-32M22-30l5-28" stroke="#2a2f33" stroke-width="4"/>
        <path d="M-1-58q4-8 8 0M24-60l8 2" stroke="#e2483d" stroke-width="6" stroke-linecap="round"/>
        <path d="M56 0v-14h22V0z" fill="#e87a9a"/>`,
    ),
    shadow(196, 386, 90, 9),
    person(
      198,
      372,
      2,
      neighbour(visitor, {
        pose: 'sit',
        back: true,
        hair: oneOf(['afro', 'long', 'bun'] as const, visitor),
        top: '#fbf4e8',
        bottom: '#fbf4e8',
      }),
    ),
    `<path d="M192 340h12v36h-12z" fill="#aab3b6"/><path d="M152 380q46-14 92 0z" fill="#aab3b6"/>
      <rect x="136" y="300" width="124" height="44" rx="14" fill="${color}"/>
      <rect x="150" y="262" width="96" height="70" rx="18" fill="${color}"/>
      <path d="M166 280h64" stroke="#fff" stroke-width="3" opacity=".4"/>`,
    person(
      316,
      384,
      2.35,
      neighbour(visitor + 3, { pose: 'hold', top: '#e87a9a', hair: oneOf(['bun', 'short', 'afro'] as const, visitor) }),
    ),
    pot(46, 396, 1.9, 0),
  );
}

/** A bench, its tools each in their place, and what is being mended. */
export function workshop({
  mends = 'wheel' as 'wheel' | 'chair' | 'radio' | 'fan' | 'guitar' | 'cart',
  wall = '#8fb9c9',
  seed = 0,
} = {}): Drawing {
  // The whole table is built on each call and `mends` picks one string. Zero ends up at 200, 234
  // in the picture, so a piece moved down by 60 has its foot at 294, just above the bench at 296.
  // The wheel needs no such move: its radius of 62 reaches 296 by itself. A new piece has to keep
  // to that height. The sixteen spokes are a single path, 22.5 degrees apart and 52 long, which
  // ends them at the inner edge of the bright rim.
  const piece = {
    wheel: `<circle r="62" fill="none" stroke="#2a2f33" stroke-width="10"/><circle r="54" fill="none" stroke="#cfd6d6" stroke-width="4"/>
      <path d="${times(16, (i) => `M0 0L${52 * Math.cos((i * Math.PI) / 8)} ${52 * Math.sin((i * Math.PI) / 8)}`)}"
        stroke="#eef3f2" stroke-width="2"/><circle r="7" fill="#5b6468"/>`,
    chair: `<g transform="translate(0 60)">
      <path d="M-36 0v-132M36 0v-132M-36-56h72M-36-100h72M-36-122h72" stroke="#c98f4e" stroke-width="10" stroke-linecap="round"/>
      <path d="M-44-58h88l8 12h-104z" fill="#e3bd7c"/>
      <path d="M-46 2v-46M46 2v-46" stroke="#9a6a3c" stroke-width="10" stroke-linecap="round"/></g>`,
    radio: `<g transform="translate(0 60)"><path d="M40-92L82-150" stroke="#aab3b6" stroke-width="4"/>
      <rect x="-80" y="-96" width="160" height="96" rx="14" fill="#c0492f"/><circle cx="-36" cy="-46" r="30" fill="#f0e2c2"/>
      <path d="M-58-46h44M-54-58h36M-54-34h36" stroke="#7a3b2a" stroke-width="4"/>
      <rect x="8" y="-80" width="58" height="24" rx="4" fill="#f0e2c2"/>
      <path d="M16-68h42M44-76v16" stroke="#c0492f" stroke-width="3"/><circle cx="20" cy="-32" r="10" fill="#f2c94c"/>
      <circle cx="52" cy="-32" r="10" fill="#f2c94c"/></g>`,
    guitar: `<g transform="translate(-30 34) rotate(-8)"><path d="M40-7h110v14H40z" fill="#6b3f24"/>
      <path d="M146-10h26v20h-26z" fill="#4a2c1a"/>
      <path d="M-66 0q0-40 40-40 20 0 30 13 12-18 30-16 26 6 26 43t-26 43q-18 2-30-16-10 13-30 13-40 0-40-40z" fill="#d98a45"/>
      <circle cx="14" r="14" fill="#2f1b10"/><path d="M-44-12v24" stroke="#4a2c1a" stroke-width="7"/></g>`,
    cart: `<g transform="translate(0 60)"><path d="M-78-34h156l8 18H-86z" fill="#e3bd7c"/><path d="M-70-34h64v-12h-64z" fill="#e2483d"/>
      <path d="M-56-16v4M56-16v4" stroke="#7a4a2c" stroke-width="20"/><g fill="#aab3b6"><circle cx="-56" cy="-15" r="15"/>
      <circle cx="56" cy="-15" r="15"/></g><g fill="#5b6468"><circle cx="-56" cy="-15" r="6"/><circle cx="56" cy="-15" r="6"/></g>
      <path d="M46-34q22-36 44-40" stroke="#2f6fc0" stroke-width="6" fill="none"/>
      <path d="M-74-40v-74" stroke="#9a5a32" stroke-width="6"/><path d="M-74-114l42 13-42 15z" fill="#f7c531"/></g>`,
    fan: `<g transform="translate(0 60)"><path d="M-34 0h68l-10-14h-48z" fill="#2f7f86"/>
      <path d="M0-14v-30" stroke="#2f7f86" stroke-width="10"/><circle cy="-86" r="52" fill="none" stroke="#eef3f2" stroke-width="5"/>
      <circle cy="-86" r="36" fill="none" stroke="#eef3f2" stroke-width="2.5"/><g transform="translate(0 -86)" fill="#67aab0">
      <path d="M0 0q-6-46 22-44t-22 44z"/><path d="M0 0q44 16 28 38t-28-38z"/><path d="M0 0q-36 30-48 6t48-6z"/></g>
      <circle cy="-86" r="9" fill="#2f7f86"/></g>`,
  }[mends];
  // Five drawings for six places on the wall, each around its own zero point. Even with seed 0 the
  // index i + seed reaches 5, one past the end, so this relies on `oneOf` to accept an index
  // beyond the list. Another seed moves the row along.
  const tools = [
    `<path d="M-5 0h10v56H-5z" fill="#9a5a32"/><path d="M-22-16h36l10 8v10h-46z" fill="#5b6468"/>`,
    '<path d="M-6 24h12v34H-6z" fill="#e2483d"/><path d="M-2.5-18h5v42h-5z" fill="#aab3b6"/>',
    '<path d="M-8 58V6a16 16 0 0 1-6-22l10 8h8l10-8A16 16 0 0 1 8 6v52z" fill="#aab3b6"/>',
    `<path d="M-12-18L4 26M12-18L-4 26" stroke="#aab3b6" stroke-width="7" stroke-linecap="round"/>
      <path d="M4 26q12 14 6 34M-4 26q-12 14-6 34" stroke="#f7c531" stroke-width="9" fill="none" stroke-linecap="round"/>`,
    `<path d="M-14-18h30v16h-30z" fill="#9a5a32"/><path d="M-10-2h22l-4 62h-8z" fill="#cfd6d6"/>
      <path d="M-10-2l3 62" stroke="#8b9699" stroke-width="3" stroke-dasharray="3 3"/>`,
  ];
  // The sixty holes form 15 columns and 4 rows; the last one, i = 59, is at 44 + 14 × 22.3 = 356.2
  // and 44 + 3 × 31 = 137, still on the board. The bench comes before the piece because the
  // wheel's tyre reaches 5 below the bench's top edge. `seed % 3` puts the cat at 120, 200 or 280,
  // between the two legs of the bench.
  return square(
    `<rect width="400" height="400" fill="${wall}"/>
      <rect x="26" y="28" width="348" height="128" rx="6" fill="#d9b07a"/>
      ${times(60, (i) => `<circle cx="${44 + (i % 15) * 22.3}" cy="${44 + Math.floor(i / 15) * 31}" r="2" fill="#a87b45"/>`)}`,
    times(6, (i) => at(64 + i * 54, 66, oneOf(tools, i + seed))),
    `<rect y="296" width="400" height="22" fill="#9a6a3c"/><rect y="296" width="400" height="6" fill="#b98450"/>
      <rect x="24" y="318" width="30" height="82" fill="#7a4a2c"/><rect x="346" y="318" width="30" height="82" fill="#7a4a2c"/>`,
    at(200, 234, piece),
    at(
      76,
      296,
      `<path d="M-20 0v-34h40V0z" fill="#fbf4e8"/><path d="M20-28q14 0 14 10t-14 10" fill="none" stroke="#fbf4e8" stroke-width="6"/>
        <path d="M-8-42q-6-8 0-14t0-14M6-42q-6-8 0-14t0-14" stroke="#fff" stroke-width="3" fill="none" opacity=".8"/>`,
    ),
    at(328, 296, `<path d="M-26 0v-18h52V0z" fill="#2f6fc0"/><path d="M-14-18v-8h28v8" stroke="#2f6fc0" stroke-width="5" fill="none"/>`),
    cat(120 + 80 * (seed % 3), 398, 1.7, oneOf(['#e8953f', '#3a3a42', '#fbf4e8', '#8fa9c4'], seed)),
  );
}

/** Shelves up to the ceiling, a reader, and a sleeper on the poetry. */
export function library({ seed = 0, wall = '#5f8270' } = {}): Drawing {
  // One row of books, counted from the top. The books are laid from left to right around y 0, and
  // only then is the full row moved to its height.
  const shelf = (row: number) => {
    let books = '';
    // x is where the next book starts and i is its number. The loop header steps only i, since
    // each book moves x by its own width. A step is at least 10 as long as `chance` is not
    // negative, so the 336 units hold 34 books at most, and starting each row 40 further on keeps
    // two rows from sharing numbers.
    for (let x = 26, i = row * 40 + seed; x < 362; i++) {
      // The second argument, 1, 2 or 3, asks for a separate value for width, height and gap of the
      // same book. A chance of 0.5 gives a book 13.5 wide and, on the next line, 55 tall.
      const wide = 9 + 9 * chance(i, 1);
      const tall = 44 + 22 * chance(i, 2);
      // Above 0.93 the book is followed by an empty space of 26, as if some had been lent out.
      const gap = chance(i, 3) > 0.93 ? 26 : 0;
      // The sleeper lies at 284, 180, and row 1 stands at 92 + 88 = 180, so this stretch of the
      // row stays free. Whoever moves one has to move the other.
      const napping = row === 1 && x > 236 && x < 330;
      // Books stand on y 0 and grow upwards, so the top is the height made negative. The line on
      // the spine keeps 2 from both sides. Multiplying i by 4 jumps through the colours, so
      // neighbours do not simply follow the order of the list.
      if (!napping)
        books += `<rect x="${x}" y="${-tall}" width="${wide}" height="${tall}"
            fill="${oneOf(['#e2483d', '#f2d7a0', '#2f7f86', '#e8833a', '#5f8fb5', '#fbf4e8', '#8d5aa8', '#7fae6a', '#c9754b'], i * 4 + row)}"/>
          <path d="M${x + 2} ${-tall + 10}h${wide - 4}" stroke="#fff" stroke-width="2.5" opacity=".55"/>`;
      // Outside the `if`, so that x also passes the books that are left out. Without that the loop
      // would never get out of the free stretch. The extra 1 keeps a thin line between two books.
      x += wide + 1 + gap;
    }
    // The rows stand 88 apart, at 92, 180, 268 and 356. The dark back goes under the books, and
    // the plank is painted last so that its edge runs in front of them.
    return at(
      0,
      92 + row * 88,
      `<rect x="16" y="-82" width="368" height="84" fill="#6b4426"/>${books}<rect x="10" width="380" height="9" fill="#b98450"/>`,
    );
  };
  // The shelves come first, so that the sleeper can lie in front of the free stretch. The armchair
  // has to be painted before the reader and the open book after, or the chair would hide the
  // person and the person the book. The glow belongs after the lamp and the room, since it shines
  // over both. `seed` chooses the reader's skin and hair as well as the books.
  return portrait(
    `<rect width="400" height="500" fill="${wall}"/>`,
    times(4, shelf),
    at(
      284,
      180,
      `<path d="M-46 0q-4-34 34-36t50 20q6 14-4 16z" fill="#e8953f"/>
        <path d="M36-4q22 4 14 22" stroke="#e8953f" stroke-width="8" fill="none" stroke-linecap="round"/>
        <ellipse cx="-32" cy="-14" rx="18" ry="15" fill="#e8953f"/><path d="M-48-20l0-18 13 9M-18-22l4-16-14 7" fill="#e8953f"/>
        <path d="M-42-14q4 4 8 0M-30-14q4 4 8 0" stroke="#2a1c17" stroke-width="2" fill="none"/>
        <path d="M-6-32l3 16M8-33l2 14M22-28l0 14" stroke="#c9742a" stroke-width="5" stroke-linecap="round"/>`,
    ),
    `<rect y="424" width="400" height="76" fill="#d9b07a"/><path d="M0 428h400" stroke="#a87b45" stroke-width="5"/>
      <ellipse cx="190" cy="474" rx="170" ry="20" fill="#e2483d"/>
      <ellipse cx="190" cy="474" rx="150" ry="15" fill="none" stroke="#f7c531" stroke-width="3"/>`,
    `<path d="M96 470q-16-78 66-84q84 2 74 84z" fill="#2f6fa8"/>`,
    person(166, 474, 1.9, {
      pose: 'sit',
      top: '#f7c531',
      bottom: '#fbf4e8',
      wears: 'shorts',
      skin: seed % 5,
      hair: oneOf(['afro', 'bun', 'short', 'long'] as const, seed),
    }),
    `<path d="M166 426l-32-10v-24l32 8 32-8v24z" fill="#fbf4e8"/><path d="M166 426l-32-10v-4l32 10 32-10v4z" fill="#e2483d"/>
      <path d="M166 400v24" stroke="#c9b08a" stroke-width="2"/>`,
    `<path d="M336 470V300M312 470h48" stroke="#2a2f33" stroke-width="5"/><path d="M306 310q30-54 60 0z" fill="#f7c531"/>`,
    glow(336, 330, 64),
  );
}

/** A lesson on the board; the lines are set one below the other. */
export function chalkboard({ lines = ['A + A = À'], frame = '#c98f4e' } = {}): Drawing {
  // The longest line sets the size for the whole board. An accent typed as a separate character
  // counts as one more. With no lines this is -Infinity, which does no harm because nothing is
  // then drawn with the size.
  const longest = Math.max(...lines.map((line) => line.length));
  // The smallest of three limits: 46, a width of 480 shared by the characters, and a height of 190
  // shared by the lines. The default line has 9 characters, so 480 / 9 = 53.3 and 190 both give
  // way to 46. Two lines of 20 characters get 480 / 20 = 24. If the lines are all empty, the
  // division by 0 gives Infinity and 46 remains.
  const size = Math.min(46, 480 / longest, 190 / lines.length);
  // The lines are spread evenly around y 172, close to the middle of the board. The factor is 0
  // for a single line and -0.5 and 0.5 for two, so at size 24 they stand at 151 and 193, which is
  // 172 less and plus 21. `sign` centres each one on x 300 and turns it into capitals, here in a
  // thinner stroke of 2. They are joined into one piece, painted over the faint smears on the
  // board.
  return landscape(
    `<rect width="600" height="400" fill="#f2d7a0"/><path d="M600 0v300L380 0z" fill="#fff3d0" opacity=".4"/>`,
    `<rect x="40" y="28" width="520" height="290" rx="6" fill="${frame}"/><rect x="54" y="42" width="492" height="262" fill="#2f5f50"/>
      <path d="M80 280q120-30 210 0M330 70q90 20 190-8" stroke="#fff" stroke-width="16" opacity=".05" fill="none"/>`,
    lines
      .map((line, i) =>
        sign(300, 172 + (i - (lines.length - 1) / 2) * size * 1.75, line, size, oneOf(['#fbf4e8', '#ffe39b', '#f5b8b0'], i), 2),
      )
      .join(''),
    `<rect x="40" y="318" width="520" height="12" rx="3" fill="#9a6a3c"/>
      <path d="M120 314h30M166 314h18" stroke="#fff" stroke-width="7" stroke-linecap="round"/>
      <rect x="430" y="302" width="60" height="16" rx="3" fill="#e2483d"/><rect x="430" y="302" width="60" height="6" fill="#7a4a2c"/>`,
    `<rect y="370" width="600" height="30" fill="#b98450"/>`,
    at(
      92,
      370,
      `<path d="M-24 0h48v-9h-48z" fill="#2f6fc0"/><path d="M-20-9h44v-9h-44z" fill="#e2483d"/>
        <path d="M-24-18h42v-9h-42z" fill="#f7c531"/><path d="M0-27q-16-2-14-16t14-10t14 10t-14 16z" fill="#d0452f"/>
        <path d="M0-52q2-8 8-9" stroke="#5b4636" stroke-width="3" fill="none"/>`,
    ),
    bird(520, 370, 1.8),
  );
}

/** Cloth, thread and a machine older than its owner. */
export function sewing({ cloth = '#e2483d', dress = '#f7c531', wall = '#b9cfa8' } = {}): Drawing {
  // The spools stand on the shelf at y 60, from x 54 to 159 in steps of 21. The dots on dress and
  // cloth are grids with an unfinished last row: 14 in rows of four leave two, and 22 in rows of
  // eight leave six, with i = 21 at 141, 374. Nothing clips them to the fabric, so a changed
  // outline means looking at the dots again. The machine is painted after the cloth and covers it
  // where they meet, and the small spool on top takes the colour of `cloth`.
  return square(
    `<rect width="400" height="400" fill="${wall}"/><path d="M400 0v300L180 0z" fill="#fff" opacity=".14"/>`,
    `<rect x="40" y="60" width="132" height="9" fill="#9a6a3c"/>
      ${times(6, (i) =>
        at(
          54 + i * 21,
          60,
          `<path d="M-8 0h16M-8-28h16" stroke="#c98f4e" stroke-width="5"/>
            <rect x="-7" y="-26" width="14" height="23" fill="${oneOf(bright, i)}"/>`,
        ),
      )}`,
    `<g transform="translate(310 30)"><path d="M0 0v16M-44 40L0 16l44 24" stroke="#7a4a2c" stroke-width="5" fill="none"/>
      <path d="M-40 38L-14 28q14 12 28 0l26 10 8 30-18 6 14 90H-44l14-90-18-6z" fill="${dress}"/>
      ${times(14, (i) => `<circle cx="${-26 + (i % 4) * 17}" cy="${60 + Math.floor(i / 4) * 28}" r="5" fill="#fbf4e8"/>`)}</g>`,
    `<rect y="302" width="400" height="98" fill="#b98450"/><rect y="302" width="400" height="8" fill="#d9b07a"/>`,
    `<path d="M0 326q90-34 178-20l40 14q-10 50-80 60t-138 6z" fill="${cloth}"/>
      ${times(22, (i) => `<circle cx="${16 + (i % 8) * 25}" cy="${334 + Math.floor(i / 8) * 20}" r="4" fill="#fbf4e8"/>`)}`,
    `<path d="M92 302h200v-18H92z" fill="#23272c"/><path d="M242 284v-70q0-16-16-16h-92q-18 0-18 18v24h24v-14h66v58z" fill="#23272c"/>
      <path d="M128 240v34" stroke="#cfd6d6" stroke-width="4"/><path d="M118 274h22" stroke="#cfd6d6" stroke-width="5"/>
      <circle cx="264" cy="230" r="26" fill="none" stroke="#3b4046" stroke-width="10"/><circle cx="264" cy="230" r="6" fill="#d6a93a"/>
      <path d="M140 212q40-12 80 0q-14 12-40 12t-40-12z" fill="none" stroke="#d6a93a" stroke-width="3"/>
      <path d="M180 198v-12h14v12" fill="${cloth}"/>`,
    at(
      320,
      350,
      `<path d="M-32-22L22 14M-32 14L22-22" stroke="#aab3b6" stroke-width="6" stroke-linecap="round"/>
        <circle cx="34" cy="-26" r="12" fill="none" stroke="#2f6fc0" stroke-width="7"/>
        <circle cx="34" cy="18" r="12" fill="none" stroke="#2f6fc0" stroke-width="7"/>`,
    ),
    at(
      256,
      372,
      `<circle r="17" fill="#e87a9a"/><path d="M-8-8l-8-18M2-12v-20M9-7l10-17" stroke="#cfd6d6" stroke-width="2.5"/>
        <circle cx="-16" cy="-27" r="3.5" fill="#f7c531"/><circle cx="2" cy="-33" r="3.5" fill="#2f6fc0"/>
        <circle cx="19" cy="-25" r="3.5" fill="#fff"/>`,
    ),
  );
}

/** A knee that met the pavement, and the plaster that made up for it. */
export function scrapedKnee({ skin = '#b57a4f', board = '#f7c531' } = {}): Drawing {
  // The leg is a single curve with a stroke of 96, so `skin` is a stroke colour and not a fill.
  // The trouser leg follows with a stroke of 128, wide enough to cover the thigh on both sides.
  // The board and its wheels turn as one group around 200, 330. The scrape goes in before the
  // plaster, which lies over part of it. The plaster's eight dots form two squares that leave the
  // pad from -17 to 17 free: i below 4 goes left, the rest right, so i = 5 is at 36, -5.
  return square(
    stones(0, 400, ['#aeb6b4', '#bcc4c1', '#a3acaa'], '#8f9997'),
    `<g transform="rotate(-16 200 330)"><rect x="26" y="306" width="340" height="30" rx="15" fill="${board}"/>
      <path d="M90 312h210" stroke="#e2483d" stroke-width="7"/><g fill="#fbf4e8"><circle cx="92" cy="344" r="15"/>
      <circle cx="300" cy="344" r="15"/></g></g>`,
    `<path d="M60-10Q110 90 176 176Q236 240 214 420" fill="none" stroke="${skin}" stroke-width="96" stroke-linecap="round"/>
      <path d="M34-40Q80 60 130 116" stroke="#38507a" stroke-width="128" fill="none"/>
      <path d="M76 170l116-96" stroke="#cfd6d6" stroke-width="6" stroke-dasharray="9 6"/>`,
    `<path d="M214 176q30 14 30 44q-22 10-40-10q-10-22 10-34z" fill="#d0604f"/>
      <path d="M222 190l8 18M212 196l10 16" stroke="#a8392c" stroke-width="4" stroke-linecap="round"/>`,
    `<g transform="translate(206 236) rotate(-34)"><rect x="-48" y="-16" width="96" height="32" rx="16" fill="#f2c9a0"/>
      <rect x="-17" y="-16" width="34" height="32" fill="#fbf4e8"/>
      <g fill="#c98f4e">${times(8, (i) => `<circle cx="${(i < 4 ? -38 : 26) + (i % 2) * 10}" cy="${i % 4 < 2 ? -5 : 6}" r="2"/>`)}</g></g>`,
    `<path d="M166 390h96v24h-96z" fill="#fbf4e8"/><path d="M166 396h96" stroke="#e2483d" stroke-width="5"/>`,
  );
}

/** An easel with a drawing from a living model, who is having a break. */
export function lifeDrawing({ wall = '#c4b5a0' } = {}): Drawing {
  // The sheet is painted over the easel's legs and the ledge over the sheet's lower edge, so it
  // seems to rest there. The lines of the drawing use the coordinates of the whole picture, not of
  // the sheet, and have to be moved along if the sheet moves. Their group sets stroke and
  // `fill="none"` once for them; without it the open curves would fill with black. The broad
  // stroke at a quarter of full opacity is the shading, and it lets the lines show through. The
  // cat comes last, in front of the floor.
  return portrait(
    `<rect width="400" height="500" fill="${wall}"/><path d="M400 0v380L150 0z" fill="#fff3d0" opacity=".3"/>
      <rect y="400" width="400" height="100" fill="#9a6a3c"/>`,
    `<path d="M120 470L180 40M280 470L220 40M200 470V60" stroke="#7a4a2c" stroke-width="9" stroke-linecap="round"/>
      <rect x="84" y="70" width="232" height="300" fill="#fbf4e8"/><rect x="74" y="368" width="252" height="12" rx="3" fill="#9a5a32"/>`,
    `<g fill="none" stroke="#3b2a20" stroke-width="4" stroke-linecap="round"><circle cx="206" cy="122" r="19"/>
      <path d="M188 112q-4-20 18-22t22 18M198 141q0 10-10 14q-28 8-30 32q-2 26 8 44M214 141q0 10 12 14q26 8 28 34q0 24-12 42
        M166 231q-18 24-14 54q6 34 54 34t56-32q4-30-20-56M206 164q-8 50 0 96M204 276q2 20 0 42M176 190q10 6 18 0M236 190q-10 6-18 0"/></g>
      <path d="M222 170q24 40 16 90t-30 56" stroke="#c9754b" stroke-width="16" opacity=".25" fill="none"/>`,
    at(
      62,
      470,
      `<path d="M-24 0v-40h48V0z" fill="#2f7f86"/><path d="M-12-40l-6-38M0-40v-46M12-40l7-34" stroke="#c98f4e" stroke-width="5"/>
        <path d="M-21-84l5 12M0-94v12M21-82l-3 12" stroke="#2a2f33" stroke-width="8" stroke-linecap="round"/>`,
    ),
    cat(344, 474, 1.6, '#8fa9c4'),
  );
}
