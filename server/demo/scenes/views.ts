/*
 * Builds illustrated scenes as strings of SVG markup, from shapes in the brushes module and
 * characters from the figures module. A scene works out its coordinates, passes its layers from
 * back to front and gets a Drawing back from landscape or portrait. SVG paints later elements over
 * earlier ones, so argument order decides what hides what, and many shapes rely on it to cover
 * their unfinished edges. The chosen light goes to sky and usually to under, and in some scenes
 * also decides lit windows, glows or rain. No state is kept between calls; variety comes from the
 * numbers callers pass in.
 */
import {
  at,
  bright,
  bunting,
  chance,
  type Drawing,
  glow,
  houses,
  type Light,
  landscape,
  oneOf,
  palm,
  pastel,
  portrait,
  rainfall,
  shadow,
  sky,
  times,
  tree,
  under,
} from './brushes';
import { bird, capybara, cat, dog, gulls, neighbour, person } from './figures';

/**
 * Drawn around its own origin, with the hull running from x -10 to 94, so the point it is placed
 * at lies near the left tip and not in the middle. At the default boat of 330 the hull spans about
 * 320 to 424. The paddle comes last so that it crosses in front of both body and hull.
 */
export const canoe = `<circle cx="44" cy="-27" r="5.5" fill="#6b4030"/><path d="M36-2q0-18 8-20q8 2 8 20z" fill="#e2483d"/>
  <path d="M-10 0q52 18 104 0q-20 10-52 10t-52-10z" fill="#26304a"/>
  <path d="M8-14L76 12" stroke="#efe2c8" stroke-width="2.5" stroke-linecap="round"/>`;

/** Old houses along a river that doubles them, and somebody in a canoe. */
export function river({ light = 'dusk' as Light, first = 0, boat = 330 } = {}): Drawing {
  // Share of lit windows for the chosen light. A Light added elsewhere needs an entry here and in
  // the similar table in skyline, or lit ends up undefined.
  const lit = { night: 0.7, dusk: 0.3, dawn: 0.2, day: 0, rain: 0.4 }[light];
  // Kept as one string because it is drawn twice, upright and mirrored, so the reflection cannot
  // drift from the town.
  const town = houses(236, { first, lit }) + [96, 226, 352, 486].map((x, i) => tree(x, 236, i % 2 ? 0.85 : 1.05)).join('');
  // The mirror maps y to 480 - y, so 240 is the line that stays put and the ground at 236 lands on
  // 244. The bank strip from 234 to 246 covers both edges. The water has to follow the mirrored
  // town: its gradient goes from 35 to 96 percent opaque, which makes the reflection fade with
  // depth. Moving the ground means changing 480, the strip and the water together.
  return landscape(
    sky(light),
    under(
      light,
      town,
      `<g transform="translate(0 480) scale(1 -1)" opacity=".75">${town}</g>
        <defs><linearGradient id="river" x1="0" y1="0" x2="0" y2="1"><stop stop-color="#d9a78e" stop-opacity=".35"/>
        <stop offset="1" stop-color="#3f6484" stop-opacity=".96"/></linearGradient></defs>
        <rect y="234" width="600" height="12" fill="#8c7a75"/><rect y="234" width="600" height="3" fill="#b9a39c"/>
        <rect y="246" width="600" height="154" fill="url(#river)"/>`,
      `<g fill="#fff" opacity=".4">
        ${times(
          8,
          (i) => `<rect x="${520 * chance(i, 4)}" y="${262 + i * 15}" width="${50 + 70 * chance(i)}" height="2.5"
              rx="1.2"/>`,
        )}</g>`,
      at(boat, 318, canoe),
    ),
    light === 'rain' ? rainfall() : '',
  );
}

/** A street that climbs, a house for each step, and the sea at its foot. */
export function hill({ light = 'day' as Light, first = 0, festive = false } = {}): Drawing {
  const steps = times(7, (i) => {
    // A house is 62 wide and 40 higher than the one before: the first has its base at 430, the
    // seventh at 190. That ratio, 40 / 62 or about 0.645, is also the slope of the road.
    const x = 30 + i * 62;
    const base = 430 - i * 40;
    // The index soon runs past the end of a short list, as with the four door colours below for
    // seven houses, so this relies on oneOf accepting such numbers.
    const color = oneOf(pastel, i * 3 + first);
    const door = oneOf(['#2f7f86', '#b5533a', '#2f5f8f', '#4f8a69'], i + first);
    // The extra half unit of width overlaps the next house and hides the seam. The wall reaches 92
    // below base, and the road painted later cuts it off along the slope.
    return `<rect x="${x}" y="${base - 128}" width="62.5" height="220" fill="${color}"/>
      <path d="M${x - 3} ${base - 126}l9-16h54l9 16z" fill="#c4694a"/>
      <path d="M${x} ${base - 126}h62" stroke="#fbf4e8" stroke-width="4"/>
      <path d="M${x + 9} ${base - 8}v-50a8 8 0 0 1 16 0v50z" fill="${door}" stroke="#fbf4e8" stroke-width="2.5"/>
      <path d="M${x + 36} ${base - 40}v-22a8 8 0 0 1 16 0v22z"
        fill="${light === 'night' || light === 'dusk' ? '#ffe39b' : '#41586b'}" stroke="#fbf4e8" stroke-width="2.5"/>
      <path d="M${x + 20} ${base - 90}v-14a7 7 0 0 1 14 0v14z" fill="#41586b" stroke="#fbf4e8" stroke-width="2"/>
      <rect x="${x}" y="${base - 128}" width="6" height="220" fill="#3b2a3d" opacity=".1"/>`;
  });
  // Steps come before the road, which trims the walls, and the cobbles come after it; animals and
  // walker go on top. The sky is told 500 because a portrait is taller than a landscape.
  return portrait(
    sky(light, [92, 110], 500),
    under(
      light,
      `<rect y="300" width="200" height="60" fill="#3f8fa6"/><path d="M0 318h60M20 334h70" stroke="#fff" stroke-width="2" opacity=".5"/>`,
      palm(14, 380, 1.1, 10),
      steps,
      `<path d="M0 452L400 194V500H0z" fill="#b39a80"/>`,
      times(84, (i) => {
        // Twelve stones to a row, 36 apart and 32 wide, which leaves a gap of 4. Odd rows shift by
        // 18, half the spacing, so that joints do not line up. Stone 13 is column 1 of row 1: 36 -
        // 14 + 18 = 40.
        const across = (i % 12) * 36 - 14 + (Math.floor(i / 12) % 2) * 18;
        // Follows the road edge, which rises 258 over 400, or 0.645 per unit. Stone 13 gets 462 -
        // 25.8 + 25 = 461.2. The skew of 32.8 degrees below has the same slope as its tangent, so
        // change the road, this factor and the angle together.
        const y = 462 - across * 0.645 + Math.floor(i / 12) * 25;
        return `<rect transform="translate(${across} ${y}) skewY(-32.8)" width="32" height="20" rx="5"
            fill="${oneOf(['#d9c3a4', '#cdb593', '#e2cfb3'], i * 5 + Math.floor(i / 12))}"/>`;
      }),
      festive ? bunting(120, 30, 400) : '',
      cat(332, 262, 0.8, oneOf(['#3a3a42', '#e8953f', '#fbf4e8'], first)),
      person(196, 400, 0.9, neighbour(first + 1, { pose: 'walk' })),
      dog(258, 394, 0.62),
    ),
    light === 'night' ? glow(330, 170, 46) + glow(205, 250, 46) : '',
  );
}

/** Tall buildings with the lights of people who are still up. */
export function skyline({ light = 'night' as Light, seed = 1, hills = false, tall = false } = {}): Drawing {
  const height = tall ? 500 : 400;
  const width = tall ? 400 : 600;
  const lit = { night: 0.5, dusk: 0.35, dawn: 0.15, day: 0, rain: 0.4 }[light];
  // Takes the layer first and returns the callback for times. Layer 0 is the taller, paler back
  // row without windows; layer 1 is the lower front row with them. The left edge ignores the
  // layer, so buildings with the same index start at the same x in both rows.
  const block = (layer: number) => (i: number) => {
    const wide = 34 + 26 * chance(i, seed + layer);
    const x = i * 46 - 14 + 10 * chance(i, seed);
    const top = height - (layer ? 110 : 200) - height * 0.34 * chance(i, seed + 3 + layer * 5);
    const wall = oneOf(layer ? ['#54688c', '#7a6a8c', '#48607f', '#8c6f7d'] : ['#8fa5bf', '#a99fbb', '#9db3c2'], i + seed);
    // Panes fill four columns from left to right, then the next row 16 lower. The step is (wide -
    // 10) / 4 and the pane (wide - 22) / 4, so the gap is 3 at any width. A wall 50 wide has panes
    // of 7 every 10, ending 7 short of its right edge.
    const pane = (n: number) => {
      const on = chance(n, i + seed * 3) < lit;
      return `<rect x="${x + 6 + (n % 4) * ((wide - 10) / 4)}" y="${top + 12 + Math.floor(n / 4) * 16}" width="${(wide - 22) / 4}"
          height="8" fill="${on ? '#ffe39b' : '#2c3d5c'}" opacity="${on ? 1 : 0.35}"/>`;
    };
    // Index modulo 4 picks the roof: 1 gets a mast with a red lamp, 3 a low box, the others stay
    // flat. The box reaches one unit into the wall so no gap shows.
    const roof =
      i % 4 === 1
        ? `<path d="M${x + wide / 2} ${top}v-26" stroke="${wall}" stroke-width="2.5"/>
          <circle cx="${x + wide / 2}" cy="${top - 27}" r="2.5" fill="#ff6b5e"/>`
        : i % 4 === 3
          ? `<rect x="${x + 6}" y="${top - 8}" width="${wide - 18}" height="9" fill="${wall}"/>`
          : '';
    // Walls are as tall as the whole canvas, so their feet fall below it. Taking off 60 before
    // counting rows keeps the windows above the street, which is 46 high: with height 400 and top
    // 200, 140 / 16 gives 8 rows, or 32 panes, the last ending at 332 while the street begins at
    // 354.
    return `${roof}<rect x="${x}" y="${top}" width="${wide}" height="${height}" fill="${wall}"/>
      <rect x="${x}" y="${top}" width="5" height="${height}" fill="#1d2440" opacity=".15"/>
      ${layer ? times(4 * Math.floor((height - top - 60) / 16), pane) : ''}`;
  };
  // The spare building makes up for the row starting left of the canvas: 15 for a width of 600, 10
  // for 400.
  const count = Math.ceil(width / 46) + 1;
  const art = [
    sky(light, [width * 0.74, 90], height),
    hills ? `<path d="M0 ${height - 150}q70-120 150-70t130-50t160 30t180-50V${height}H0z" fill="#5d8077"/>` : '',
    times(count, block(0)),
    times(count, block(1)),
    `<rect y="${height - 46}" width="600" height="46" fill="#39425c"/>
      <path d="M0 ${height - 22}h600" stroke="#f2dca0" stroke-width="3" stroke-dasharray="26 20"/>`,
    times(5, (i) => tree(30 + i * 130 + 30 * chance(i, seed), height - 44, 0.8)),
    at(
      width * 0.36,
      height - 12,
      `<rect x="-46" y="-34" width="92" height="30" rx="6" fill="#e2483d"/>
        <path d="M-40-28h15v11h-15zM-21-28h15v11h-15zM-2-28h15v11h-15zM17-28h15v11h-15z" fill="#ffefc2"/>
        <path d="M-46-12h92" stroke="#fbf4e8" stroke-width="2.5"/><g fill="#20242e"><circle cx="-26" cy="-4" r="6.5"/>
        <circle cx="26" cy="-4" r="6.5"/></g>`,
    ),
    light === 'rain' ? rainfall() : '',
  ];
  return tall ? portrait(...art) : landscape(...art);
}

/** Kites over roofs of brick, with water tanks for lookouts. */
export function kites({ light = 'day' as Light, seed = 0 } = {}): Drawing {
  // Indexes 0 to 7 make the back row and 8 to 15 the front row, 44 lower. Walls of 190 run past
  // the bottom edge, so no ground is needed. One window is lit by chance, whatever the light, and
  // every third roof carries a tank.
  const home = (i: number) => {
    const x = (i % 8) * 78 - 20 + 20 * chance(i, seed);
    const y = 250 + Math.floor(i / 8) * 44 + 26 * chance(i, seed + 2);
    const brick = oneOf(['#c9754b', '#d48a5e', '#b9653f', '#e0a070', '#8fb9c9', '#efc987'], i * 3 + seed);
    return `<rect x="${x}" y="${y}" width="74" height="190" fill="${brick}"/>
      <rect x="${x - 2}" y="${y}" width="78" height="6" fill="#e6d5c0"/>
      <rect x="${x + 10}" y="${y + 18}" width="20" height="18" fill="${chance(i, seed + 4) < 0.3 ? '#ffe39b' : '#41586b'}"
        stroke="#fbf4e8" stroke-width="2"/>
      <rect x="${x + 44}" y="${y + 18}" width="20" height="18" fill="#41586b" stroke="#fbf4e8" stroke-width="2"/>
      ${
        i % 3 === 0
          ? `<path d="M${x + 40} ${y}l3-20h26l3 20z" fill="#3f7fc4"/>
            <rect x="${x + 40}" y="${y - 24}" width="32" height="5" rx="2" fill="#6da2dc"/>`
          : ''
      }`;
  };
  // The string is a curve whose control point is the midpoint between kite and hand, moved by 30
  // both ways, which makes it sag. For the first kite that is (223, 177). It is drawn before the
  // kite, which then covers the knot.
  const kite = (x: number, y: number, color: string, hand: [number, number]) =>
    `<path d="M${x} ${y + 20}Q${(x + hand[0]) / 2 + 30} ${(y + hand[1]) / 2 + 30} ${hand[0]} ${hand[1]}" stroke="#fff"
        stroke-width="1.2" fill="none"/>${at(
          x,
          y,
          `<path d="M0-26L22 0L0 26L-22 0z" fill="${color}"/>
          <path d="M0-26L22 0H-22z" fill="#fff" opacity=".35"/>
          <path d="M0 26q10 12 0 24t0 24" stroke="${color}" stroke-width="3" fill="none"/>
          <path d="M-7 42l14 6v-6l-14 6zM-7 64l14 6v-6l-14 6z" fill="#fbf4e8"/>`,
          1,
          16,
        )}`;
  // Back roofs, then kites, then front roofs, then people. The second times call returns nothing
  // below 8 so that front houses keep their own indexes, and with them their place and colour. The
  // hand points are plain coordinates beside the figures at x 248 and 400, so moving a figure
  // means moving its string ends too.
  return landscape(
    sky(light, [500, 90]),
    under(
      light,
      `<path d="M0 270q90-110 190-60t160-30t250 40v180H0z" fill="#6f9a84"/>`,
      times(8, home),
      kite(150, 80, '#e2483d', [236, 214]),
      kite(330, 54, '#f7c531', [262, 214]),
      kite(470, 120, '#2f6fc0', [418, 230]),
      kite(60, 150, '#8d5aa8', [224, 222]),
      times(16, (i) => (i < 8 ? '' : home(i))),
      person(248, 294, 0.82, neighbour(seed + 1, { pose: 'cheer', wears: 'shorts' })),
      person(400, 302, 0.82, neighbour(seed + 4, { pose: 'dance', wears: 'shorts' })),
    ),
  );
}

/** The bay with its two rocks and the car that hangs between them. */
export function bay({ light = 'dawn' as Light, sails = '#fbf4e8' } = {}): Drawing {
  // The cable runs from (262, 199) to (396, 99) and is at about 148 where x is 330; the car's
  // hanger starts 4 above its origin at 152, so it meets the cable there. Water starts at 266 and
  // must follow the rocks to hide their feet at 270. Boats grow as they come lower in the picture,
  // which reads as nearer, and the middle one keeps a red mainsail whatever sails says. The
  // defaults in the destructuring would only matter for an incomplete row.
  return landscape(
    sky(light, [150, 120]),
    under(
      light,
      `<path d="M0 262q60-40 120-20t120-30q60 20 130 40t230-30v60H0z" fill="#7d9aa8" opacity=".7"/>
        <path d="M330 270q8-150 62-172q44-10 66 60q16 60 60 112z" fill="#5b6f74"/>
        <path d="M392 98q44-10 66 60q16 60 60 112h-70q-40-80-56-172z" fill="#46595f"/>
        <path d="M196 270q14-70 66-72q54 4 82 72z" fill="#5f8270"/>
        <path d="M262 199L396 99" stroke="#2a2f3a" stroke-width="1.5"/>`,
      at(
        330,
        152,
        `<path d="M0-4v6" stroke="#2a2f3a" stroke-width="2"/><rect x="-11" y="2" width="22" height="13" rx="4" fill="#e2483d"/>
          <path d="M-7 5h14v5h-14z" fill="#ffefc2"/>`,
      ),
      `<defs><linearGradient id="bay" x1="0" y1="0" x2="0" y2="1"><stop stop-color="#9cc4cf"/><stop offset="1" stop-color="#2f6f8c"/>
        </linearGradient></defs><rect y="266" width="600" height="134" fill="url(#bay)"/>`,
      `<g fill="#fff" opacity=".45">
        ${times(
          10,
          (i) => `<rect x="${560 * chance(i, 2)}" y="${276 + i * 9}" width="${30 + 60 * chance(i)}" height="2.5"
              rx="1.2"/>`,
        )}</g>`,
      [
        [90, 300, 0.7],
        [500, 318, 1],
        [190, 340, 1.2],
      ]
        .map(([x = 0, y = 0, size = 1], i) =>
          at(
            x,
            y,
            `<path d="M-22 0h46l-9 10h-28z" fill="#7a3b2a"/><path d="M2-4V-56L26-6z" fill="${i === 1 ? '#e2483d' : sails}"/>
              <path d="M-2-4V-44L-18-6z" fill="${sails}" opacity=".8"/>`,
            size,
          ),
        )
        .join(''),
      gulls(420, 70),
      `<path d="M0 372q80-26 190 4l26 24H0z" fill="#3f7a5c"/>`,
      palm(44, 384, 1.2, 14),
    ),
  );
}

/** The bank of a lake where nobody is in a hurry. */
export function lakeside({ light = 'day' as Light, pines = false, runners = false } = {}): Drawing {
  // Three tiers of needles, widest at the top: half widths 44, 35 and 26, starting at heights 124,
  // 107 and 90. The path goes right by twice the half width and back in two halves, so it closes
  // on its start only while those numbers agree.
  const pine = (x: number, y: number, size: number) =>
    at(
      x,
      y,
      `<path d="M-3 0l1-120h4l1 120z" fill="#5b4636"/>
        ${[0, 1, 2]
          .map(
            (i) => `<path d="M-${44 - i * 9}-${124 - i * 17}q${44 - i * 9} 22
              ${88 - i * 18} 0q-8-12-${44 - i * 9}-8t-${44 - i * 9} 8z" fill="${i % 2 ? '#4f8a69' : '#35704f'}"/>`,
          )
          .join('')}`,
      size,
    );
  // The lake is painted after the trees and covers the feet of pines set at 248, as it begins at
  // 240. Runners replace the capybaras and birds entirely, and their shadows come before them so
  // that feet stay on top. Each bird is placed roughly 42 units right of and above a capybara in
  // that animal's own scale, as in (402 - 330) / 1.7 and (226 - 170) / 1.3, so moving or resizing
  // one means working out its bird again.
  return landscape(
    sky(light, [300, 130]),
    under(
      light,
      `<path d="M0 226q150-46 300-16t300-20v60H0z" fill="#86a98f"/>`,
      pines
        ? [40, 118, 480, 556].map((x, i) => pine(x, 240 + (i % 2) * 8, 1.1 + (i % 3) * 0.16)).join('')
        : times(9, (i) => tree(30 + i * 70, 238 + 6 * chance(i), 1 + 0.5 * chance(i, 3))),
      `<rect y="240" width="600" height="80" fill="#7fb2bd"/><ellipse cx="300" cy="252" rx="70" ry="6" fill="#fff1cf" opacity=".7"/>
        <ellipse cx="300" cy="268" rx="44" ry="4" fill="#fff1cf" opacity=".5"/>
        <path d="M60 276h70M420 262h90M200 296h60M500 300h50" stroke="#fff" stroke-width="2.5" opacity=".5"/>
        <path d="M0 312q150-16 300-4t300-8v100H0z" fill="#8fb36a"/>`,
      runners
        ? `<path d="M0 352q300-22 600-2v34q-300-20-600 0z" fill="#d9b48c"/>` +
            [120, 230, 330, 470]
              .map(
                (x, i) =>
                  shadow(x, 368, 26) +
                  person(x, 366, 1.15, neighbour(i * 3 + 2, { pose: 'run', wears: 'shorts', bottom: oneOf(bright, i + 2) })),
              )
              .join('') +
            dog(404, 368, 0.9)
        : capybara(170, 362, 1.3) +
            capybara(330, 350, 1.7) +
            capybara(470, 366, 0.8, true) +
            capybara(80, 376, 0.6) +
            bird(402, 277, 1.1) +
            bird(226, 308, 0.9, '#fbf4e8'),
    ),
  );
}
