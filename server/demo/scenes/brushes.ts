/**
 * What the town's pictures are drawn with: flat shapes, few colours, the same small town in all of them. A scene is a
 * function that puts these together and returns a drawing; its options make another picture of the same place.
 */

/** A drawing on a sheet of its own size. */
export interface Drawing {
  width: number;
  height: number;
  art: string;
}

export const landscape = (...art: string[]): Drawing => ({ width: 600, height: 400, art: art.join('') });
export const square = (...art: string[]): Drawing => ({ width: 400, height: 400, art: art.join('') });
export const portrait = (...art: string[]): Drawing => ({ width: 400, height: 500, art: art.join('') });

/** Something repeated: `draw` gets its number. */
export const times = (count: number, draw: (i: number) => string) => Array.from({ length: count }, (_, i) => draw(i)).join('');

/** Looks like chance between 0 and 1, and is the same each time the town is built. */
export const chance = (i: number, seed = 0) => {
  const wave = Math.sin(i * 127.1 + seed * 311.7 + 1) * 43758.5453;
  return wave - Math.floor(wave);
};

export const oneOf = <T>(list: readonly T[], i: number) => list[Math.floor(i) % list.length] as T;

/** Moves what is drawn around the origin to its place. */
export const at = (x: number, y: number, art: string, size = 1, turn = 0) =>
  `<g transform="translate(${x} ${y})${turn ? ` rotate(${turn})` : ''}${size === 1 ? '' : ` scale(${size})`}">${art}</g>`;

export const mirrored = (x: number, y: number, art: string, size = 1) =>
  `<g transform="translate(${x} ${y}) scale(${-size} ${size})">${art}</g>`;

export const shadow = (x: number, y: number, rx: number, ry = rx / 10) =>
  `<ellipse cx="${x}" cy="${y}" rx="${rx}" ry="${ry}" fill="#2b2033" opacity=".22"/>`;

export const skins = ['#f0c29b', '#d9a06f', '#b57a4f', '#8a5a3a', '#5f3d2a'];
export const bright = ['#e2483d', '#f7c531', '#2f9e6b', '#2f6fc0', '#e8833a', '#8d5aa8'];
export const pastel = ['#e9a08a', '#f2d7a0', '#8fb9c9', '#e8c1b4', '#b9cfa8', '#f0e6d2', '#d98a6a', '#a9bfd8', '#efc987', '#dba7a7'];

// Light

export type Light = 'dawn' | 'day' | 'dusk' | 'night' | 'rain';

/** The sky from top to bottom, its sun, and how much red, green and blue the hour leaves to what stands below. */
const skies: Record<Light, { sky: [string, string, string]; disc: string; leaves: [number, number, number] }> = {
  dawn: { sky: ['#8fb0d6', '#f6c9b4', '#ffe7bd'], disc: '#fff3d4', leaves: [1, 0.94, 0.9] },
  day: { sky: ['#5fa9d3', '#a5d5e4', '#e3f1ea'], disc: '#fff7dc', leaves: [1, 1, 1] },
  dusk: { sky: ['#5c6bac', '#e7917d', '#fcc98a'], disc: '#ffe6ad', leaves: [0.98, 0.83, 0.78] },
  night: { sky: ['#131b3d', '#25326a', '#4b5591'], disc: '#f8f0d4', leaves: [0.5, 0.55, 0.8] },
  rain: { sky: ['#72889a', '#9fb1ba', '#c9d4d4'], disc: 'none', leaves: [0.84, 0.88, 0.92] },
};

/** The whole sheet as sky, with its sun or moon, clouds or stars. */
export function sky(light: Light, [x, y] = [446, 98], height = 400) {
  const { sky: stops, disc } = skies[light];
  const moon = `<path transform="translate(${x} ${y})" d="M4-21a22 22 0 1 0 17 27A18 18 0 0 1 4-21z" fill="${disc}"/>`;
  return `<defs><linearGradient id="sky" x1="0" y1="0" x2="0" y2="1"><stop stop-color="${stops[0]}"/>
    <stop offset=".55" stop-color="${stops[1]}"/><stop offset="1" stop-color="${stops[2]}"/></linearGradient></defs>
    <rect width="600" height="${height}" fill="url(#sky)"/>
    ${light === 'night' ? moon + stars : `<circle cx="${x}" cy="${y}" r="30" fill="${disc}"/>${clouds(light === 'rain' ? 0.6 : 0.45)}`}`;
}

const stars = times(46, (i) => `<circle cx="${600 * chance(i)}" cy="${190 * chance(i, 2)}" r="${0.6 + chance(i, 3)}" fill="#fff" opacity=".7"/>`);

const clouds = (opacity: number) => `<g fill="#fff" opacity="${opacity}"><rect x="40" y="62" width="130" height="7" rx="3.5"/>
  <rect x="78" y="76" width="150" height="6" rx="3"/><rect x="300" y="40" width="110" height="6" rx="3"/>
  <rect x="470" y="130" width="90" height="5" rx="2.5"/></g>`;

/** What stands under that sky, in its light. Lamps are drawn after it, so that they shine. */
export function under(light: Light, ...art: string[]) {
  if (light === 'day') return art.join('');
  const [red, green, blue] = skies[light].leaves;
  return `<filter id="hour" x="0" y="0" width="600" height="500" filterUnits="userSpaceOnUse" color-interpolation-filters="sRGB">
    <feColorMatrix values="${red} 0 0 0 0 0 ${green} 0 0 0 0 0 ${blue} 0 0 0 0 0 1 0"/></filter><g filter="url(#hour)">${art.join('')}</g>`;
}

export const rainfall = (slant = 9) =>
  `<path d="${times(150, (i) => `M${Math.round(630 * chance(i))} ${Math.round(480 * chance(i, 5)) - 20}l${-slant} ${24 + slant}`)}" stroke="#fff" stroke-width="1.3" opacity=".5"/>`;

export const glow = (x: number, y: number, r: number, color = '#ffdf8e') =>
  `<circle cx="${x}" cy="${y}" r="${r}" fill="${color}" opacity=".16"/><circle cx="${x}" cy="${y}" r="${r * 0.55}" fill="${color}" opacity=".25"/>`;

// Town

const house = (width: number, height: number, color: string, number: number, lit: number) => {
  const gable = number % 3 === 1;
  const columns = width > 54 ? 3 : 2;
  const floors = height > 104 ? 3 : 2;
  const step = (width - 4) / columns;
  const rise = (height - 12) / floors;
  const window = (i: number) => {
    const x = 4 + step * ((i % columns) + 0.5) - 5;
    const bottom = -12 - rise * Math.floor(i / columns);
    const tall = rise * 0.5 - 3;
    const pane = chance(i, number) < lit ? '#ffe39b' : '#41586b';
    return `<path d="M${x} ${bottom}v${-tall}a5 5 0 0 1 10 0v${tall}z" fill="${pane}" stroke="#fbf4e8" stroke-width="1.8"/>`;
  };
  const roof = gable
    ? `<path d="M0 ${-height}l${width / 2}-16l${width / 2} 16z" fill="${color}"/><path d="M-1 ${-height}l${width / 2 + 1}-17l${width / 2 + 1} 17" fill="none" stroke="#fbf4e8" stroke-width="3"/>`
    : `<rect x="-1" y="${-height - 5}" width="${width + 2}" height="6" fill="#fbf4e8"/>`;
  return `<rect y="${-height}" width="${width + 0.5}" height="${height}" fill="${color}"/>${roof}${times(columns * floors, window)}
    <rect y="${-height}" width="5" height="${height}" fill="#3b2a3d" opacity=".1"/>`;
};

/** A row of old town houses standing on `base`. `first` turns the colours, `lit` is the share of windows with a light. */
export function houses(base: number, { from = -6, to = 600, first = 0, lit = 0.25, size = 1 } = {}) {
  let row = '';
  for (let x = from, i = first; x < to; i++) {
    const width = oneOf([58, 46, 64, 52, 60, 44, 66, 54, 62, 50], i);
    const height = oneOf([112, 96, 124, 104, 118, 92, 128, 108, 116, 98], i);
    row += at(x, base, house(width, height, oneOf(pastel, i), i, lit), size);
    x += width * size;
  }
  return row;
}

export const tree = (x: number, y: number, size = 1, leaf: [string, string, string] = ['#3f7a5c', '#4f8a69', '#5f9877']) =>
  at(
    x,
    y,
    `<path d="M-3 0l2-34h3l2 34z" fill="#5b4636"/><circle cx="-11" cy="-34" r="13" fill="${leaf[0]}"/>
    <circle cy="-45" r="17" fill="${leaf[1]}"/><circle cx="11" cy="-35" r="14" fill="${leaf[2]}"/>`,
    size,
  );

export const palm = (x: number, y: number, size = 1, lean = 8) =>
  at(
    x,
    y,
    `<path d="M-4 0Q${lean - 6}-60 ${lean}-118h4Q${lean + 2}-60 5 0z" fill="#8b6444"/>
    <g transform="translate(${lean + 2} -118)">${[-168, -140, -100, -62, -30, -4, 22].map((turn, i) => `<path transform="rotate(${turn})" d="M0 0Q26-15 56 6Q28 2 0 5z" fill="${i % 2 ? '#4f8a69' : '#35704f'}"/>`).join('')}
    <circle cx="-4" cy="5" r="4.5" fill="#a9743a"/><circle cx="5" cy="6" r="4.5" fill="#8a5a2c"/></g>`,
    size,
  );

export const stones = (y: number, height: number, colors = ['#e5cfae', '#ead7b9', '#dfc6a2'], gap = '#cfb48c') =>
  `<rect y="${y}" width="600" height="${height}" fill="${gap}"/><svg y="${y}" width="600" height="${height}" overflow="hidden">${times(
    14 * Math.ceil(height / 22),
    (i) => {
      const row = Math.floor(i / 14);
      return `<rect x="${(i % 14) * 46 - (row % 2) * 22}" y="${row * 22 + 1.5}" width="43" height="19" rx="5" fill="${oneOf(colors, i * 2 + row)}"/>`;
    },
  )}</svg>`;

/** Blue and white tiles, four corners making a flower. */
export const tiles = (x: number, y: number, width: number, height: number, [dark, light]: [string, string] = ['#2f5f8f', '#5f8fb5']) =>
  `<defs><pattern id="tile${dark.slice(1)}" width="42" height="42" patternUnits="userSpaceOnUse" x="${x}" y="${y}">
    <rect width="42" height="42" fill="#dfe8e6"/><rect width="40" height="40" fill="#eef3f2"/>
    <path d="M20 4c4 10 6 12 16 16-10 4-12 6-16 16-4-10-6-12-16-16 10-4 12-6 16-16z" fill="${light}"/><circle cx="20" cy="20" r="4" fill="#eef3f2"/>
    <path d="M0 0h8a8 8 0 0 1-8 8zM40 0v8a8 8 0 0 1-8-8zM0 40v-8a8 8 0 0 1 8 8zM40 40h-8a8 8 0 0 1 8-8z" fill="${dark}"/></pattern></defs>
    <rect x="${x}" y="${y}" width="${width}" height="${height}" fill="url(#tile${dark.slice(1)})"/>`;

/** Little flags on a string from one side to the other. */
export const bunting = (y: number, sag = 26, width = 600, colors = bright) => {
  const count = Math.round(width / 26);
  const curve = (x: number) => y + 4 * sag * (x / width) * (1 - x / width);
  return `<path d="M0 ${y}Q${width / 2} ${y + sag * 2} ${width} ${y}" fill="none" stroke="#fbf4e8" stroke-width="1.5"/>${times(count, (i) => {
    const x = (i + 0.5) * (width / count) - 8;
    return `<path d="M${x} ${curve(x + 8)}h16v19l-8-6l-8 6z" fill="${oneOf(colors, i)}"/>`;
  })}`;
};

/** Bulbs on a string; draw them after `wash` and they shine. */
export const bulbs = (y: number, sag = 24, width = 600) => {
  const count = Math.round(width / 42);
  return `<path d="M0 ${y}Q${width / 2} ${y + sag * 2} ${width} ${y}" fill="none" stroke="#2a2f3a" stroke-width="1.5"/>${times(count, (i) => {
    const x = (i + 0.5) * (width / count);
    const drop = y + 4 * sag * (x / width) * (1 - x / width) + 5;
    return `${glow(x, drop, 17)}<circle cx="${x}" cy="${drop}" r="4" fill="#fff0bd"/>`;
  })}`;
};

/** Stripes of cloth over a shop or a stall, with a scalloped edge. */
export const awning = (x: number, y: number, width: number, color: string, height = 34) => {
  const count = Math.round(width / 20);
  const step = width / count;
  return times(count, (i) => {
    const fill = i % 2 ? '#fbf4e8' : color;
    return `<path d="M${x + i * step} ${y}h${step + 0.4}v${height}a${step / 2} ${step / 2.4} 0 0 1 ${-step} 0z" fill="${fill}"/>`;
  }) + `<rect x="${x}" y="${y}" width="${width}" height="5" fill="#3b2a3d" opacity=".12"/>`;
};

export const pot = (x: number, y: number, size = 1, kind = 0, clay = '#c9754b') => {
  const leaves = [
    times(7, (i) => `<path transform="rotate(${-66 + i * 22})" d="M0 0Q-9-26 0-46Q9-26 0 0z" fill="${i % 2 ? '#4f8a69' : '#35704f'}"/>`),
    times(5, (i) => `<path transform="rotate(${-56 + i * 28})" d="M0 0V-40" stroke="#35704f" stroke-width="3"/><circle cx="${-30 + i * 15}" cy="${-34 - 9 * (2 - Math.abs(i - 2))}" r="9" fill="${oneOf(['#e2483d', '#f7c531', '#e87a9a'], i)}"/>`),
    `<path d="M-7 0V-44a7 7 0 0 1 14 0V0zM7-16h8a5 5 0 0 0 5-5v-9" fill="#4f8a69" stroke="#4f8a69" stroke-width="6" stroke-linejoin="round"/><circle cy="-53" r="5" fill="#e87a9a"/>`,
  ];
  return at(x, y, `<g transform="translate(0 -24)">${oneOf(leaves, kind)}</g><path d="M-16-26h32l-5 26h-22z" fill="${clay}"/><rect x="-18" y="-30" width="36" height="8" rx="2" fill="${clay}"/><rect x="-18" y="-23" width="36" height="3" fill="#3b2a3d" opacity=".18"/>`, size);
};

// People

/** Arms and legs as points from the joint outwards; a person is 100 high and stands on the origin. */
const poses = {
  stand: { arms: ['-10,-72 -15,-58 -13,-43', '10,-72 15,-58 13,-43'], legs: ['-5,-44 -6,-22 -6,-3', '5,-44 6,-22 6,-3'] },
  wave: { arms: ['-10,-72 -15,-58 -13,-43', '10,-72 21,-80 22,-97'], legs: ['-5,-44 -6,-22 -6,-3', '5,-44 6,-22 6,-3'] },
  cheer: { arms: ['-10,-72 -21,-82 -20,-99', '10,-72 21,-82 20,-99'], legs: ['-5,-44 -7,-22 -8,-3', '5,-44 7,-22 8,-3'] },
  walk: { arms: ['-9,-72 -17,-60 -12,-46', '9,-72 14,-58 22,-49'], legs: ['-4,-44 -8,-24 -18,-5', '4,-44 10,-26 11,-3'] },
  run: { arms: ['-9,-72 -20,-64 -14,-52', '9,-72 17,-60 27,-66'], legs: ['-4,-44 -8,-26 -27,-22', '4,-44 17,-34 16,-8'] },
  kick: { arms: ['-9,-72 -22,-70 -30,-80', '9,-72 20,-66 29,-58'], legs: ['-4,-44 -7,-22 -9,-3', '4,-44 18,-32 32,-17'] },
  dance: { arms: ['-10,-72 -22,-66 -27,-80', '10,-72 20,-84 14,-99'], legs: ['-5,-44 -16,-30 -10,-6', '5,-44 10,-24 6,-3'] },
  sit: { arms: ['-10,-50 -14,-36 -4,-26', '10,-50 14,-36 6,-26'], legs: ['-5,-24 -11,-20 -11,-2', '5,-24 11,-20 11,-2'] },
  carry: { arms: ['-10,-72 -21,-84 -10,-101', '10,-72 21,-84 10,-101'], legs: ['-4,-44 -8,-26 -24,-16', '4,-44 15,-32 14,-4'] },
  hold: { arms: ['-10,-72 -17,-60 -4,-54', '10,-72 17,-60 4,-54'], legs: ['-5,-44 -6,-22 -6,-3', '5,-44 6,-22 6,-3'] },
} as const;

const hairs = {
  short: '<path d="M-9.6-89a9.6 9.8 0 0 1 19.2 0q-3-6-9.6-6t-9.6 6z"/>',
  long: '<path d="M-9.6-89a9.6 9.8 0 0 1 19.2 0q-3-6-9.6-6t-9.6 6z"/>',
  afro: '<path d="M-10-90a10 10 0 0 1 20 0q-4-5-10-5t-10 5z"/>',
  bun: '<circle cy="-101" r="4.6"/><path d="M-9.6-89a9.6 9.8 0 0 1 19.2 0q-3-6-9.6-6t-9.6 6z"/>',
  hat: '<path d="M-8-95q0-9 8-9t8 9z" fill="#e3bd7c"/><ellipse cy="-95" rx="16" ry="3.2" fill="#d5a85f"/>',
  cap: '<path d="M-9.8-92a9.8 9.4 0 0 1 19.6 0l8 1.6q0 2-3 1.8h-24.6z" fill="#2f6fc0"/>',
  turban: '<path d="M-10-91q-2-14 10-14t10 14q-10-5-20 0z" fill="#fbf4e8"/>',
  bald: '',
};

const behind: Partial<Record<keyof typeof hairs, string>> = {
  long: '<path d="M-10.5-90a10.5 10 0 0 1 21 0v15q-10.5 5-21 0z"/>',
  afro: '<circle cy="-93" r="14"/>',
};

export interface Figure {
  pose?: keyof typeof poses;
  skin?: number;
  hair?: keyof typeof hairs;
  hairColor?: string;
  top?: string;
  bottom?: string;
  /** "skirt" hides the upper legs, "shorts" shows the lower ones. */
  wears?: 'trousers' | 'shorts' | 'skirt';
  back?: boolean;
}

export function person(x: number, y: number, size = 1, figure: Figure = {}, flip = false) {
  const { pose = 'stand', skin = 2, hair = 'short', hairColor = '#2c1a14', top = '#e2483d', bottom = '#38507a', wears = 'trousers', back } = figure;
  const tone = oneOf(skins, skin);
  const { arms, legs } = poses[pose];
  const line = (points: string, color: string, width: number) =>
    `<polyline points="${points}" fill="none" stroke="${color}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`;
  const upper = (points: string) => points.split(' ').slice(0, 2).join(' ');
  const leg = (points: string) => {
    const [footX = 0, footY = 0] = (points.split(' ')[2] ?? '').split(',').map(Number);
    const cloth = wears === 'trousers' ? line(points, bottom, 8) : line(points, tone, 6) + (wears === 'shorts' ? line(upper(points), bottom, 9.5) : '');
    return `${cloth}<path d="M${footX - 4} ${footY + 3.5}q0-5 4-5q7 0 9 5z" fill="${wears === 'trousers' ? '#2a2f33' : '#f4efe6'}"/>`;
  };
  const arm = (points: string) => line(points, tone, 5.6) + line(upper(points), top, 7.4);
  const raised = pose === 'sit' ? 22 : 0;
  const skirt = wears === 'skirt' ? `<path d="M-8-48h16l8 28q-16 6-32 0z" fill="${bottom}"/>` : '';
  const face = back
    ? `<circle cy="-90" r="9.6" fill="${hairColor}"/>`
    : `<circle cy="-89" r="9.2" fill="${tone}"/><g fill="#2a1c17"><circle cx="-3.3" cy="-89" r="1"/><circle cx="3.3" cy="-89" r="1"/></g>
      <path d="M-3.2-85q3.2 3 6.4 0" fill="none" stroke="#6e2c22" stroke-width="1.1" stroke-linecap="round"/>`;
  const art = `${legs.map(leg).join('')}<g transform="translate(0 ${raised})">
    <g fill="${hairColor}">${behind[hair] ?? ''}</g><path d="M-3.5-82h7v10h-7z" fill="${tone}"/>
    <path d="M-10-75q10-4 20 0l-1.5 33h-17z" fill="${top}"/>${skirt}${face}<g fill="${hairColor}">${hairs[hair]}</g></g>${arms.map(arm).join('')}`;
  return flip ? mirrored(x, y, art, size) : at(x, y, art, size);
}

/** A different neighbour for each number. */
export const neighbour = (i: number, more: Figure = {}): Figure => ({
  skin: Math.floor(chance(i, 7) * 5),
  hair: oneOf(['short', 'afro', 'long', 'bun', 'cap', 'short', 'hat', 'bald'] as const, i),
  hairColor: oneOf(['#2c1a14', '#1d1512', '#6b3a1e', '#2c1a14', '#8c8c8c'], i),
  top: oneOf(['#e2483d', '#f4efe6', '#f7c531', '#2f7f86', '#e87a9a', '#5f8fb5', '#e8833a', '#7fae6a'], i + 2),
  bottom: oneOf(['#38507a', '#3b3f4a', '#7a5a3c', '#f0e6d2', '#2f6f6a'], i),
  wears: oneOf(['trousers', 'shorts', 'skirt'] as const, i),
  ...more,
});

// Animals

/** A dog seen from the side, 60 long; it stands on the origin and looks to the right. */
export const dog = (x: number, y: number, size = 1, coat = '#d69a55', flip = false) => {
  const art = `<path d="M-24-30q-14-4-12-18" fill="none" stroke="${coat}" stroke-width="5" stroke-linecap="round"/>
    <path d="M-21-16v15M-13-16v15M13-16v15M20-18v17" stroke="${coat}" stroke-width="6" stroke-linecap="round"/>
    <rect x="-27" y="-35" width="52" height="21" rx="10" fill="${coat}"/><path d="M14-32l8-16h12l12 8q2 8-8 8h-6l-6 10z" fill="${coat}"/>
    <path d="M23-47q-9 2-8 15q8 0 11-10z" fill="#3b2a20" opacity=".55"/><circle cx="33" cy="-42" r="1.6" fill="#2a1c17"/><circle cx="45.5" cy="-39" r="2.4" fill="#2a1c17"/>`;
  return flip ? mirrored(x, y, art, size) : at(x, y, art, size);
};

/** A cat that sits and looks at you, 44 high. */
export const cat = (x: number, y: number, size = 1, coat = '#e8953f') =>
  at(
    x,
    y,
    `<path d="M14-4q16 0 14-16" fill="none" stroke="${coat}" stroke-width="5" stroke-linecap="round"/><path d="M-13 0q-3-24 13-24t13 24z" fill="${coat}"/>
    <path d="M-12-42l3 10h18l3-10l-8 4h-8z" fill="${coat}"/><ellipse cy="-30" rx="12" ry="10" fill="${coat}"/>
    <g fill="#fff" opacity=".55"><path d="M-5 0q0-12 5-12t5 12z"/><ellipse cy="-26" rx="5" ry="3.5"/></g>
    <g fill="#22301f"><ellipse cx="-4.6" cy="-31" rx="1.4" ry="2"/><ellipse cx="4.6" cy="-31" rx="1.4" ry="2"/></g><path d="M-1.5-27.5h3l-1.5 1.6z" fill="#c25b5b"/>`,
    size,
  );

export const capybara = (x: number, y: number, size = 1, flip = false) => {
  const art = `<path d="M-26-8v8M-16-8v8M12-8v8M22-8v8" stroke="#7d5434" stroke-width="7" stroke-linecap="round"/>
    <path d="M-36-18q0-24 30-24q20 0 32 4l6-8q12-2 20 6q6 4 6 12q-2 7-12 7h-10q-6 16-24 16h-30q-18 0-18-13z" fill="#a06f45"/>
    <path d="M58-31q0 9-12 9l-4-6z" fill="#7d5434"/><circle cx="30" cy="-45" r="3.6" fill="#7d5434"/><path d="M37-37h6" stroke="#2a1c17" stroke-width="2" stroke-linecap="round"/><circle cx="55.5" cy="-33" r="1.5" fill="#2a1c17"/>`;
  return flip ? mirrored(x, y, art, size) : at(x, y, art, size);
};

export const bird = (x: number, y: number, size = 1, color = '#f7c531') =>
  at(x, y, `<path d="M0 0q-8-1-8-8t8-8q7 0 9 6l5 2-5 2q-2 6-9 6zM-6-6l-10 3 8 3z" fill="${color}"/><circle cx="4" cy="-11" r="1.2" fill="#2a1c17"/>`, size);

export const gulls = (x: number, y: number) =>
  `<path d="M${x} ${y}q7-7 12 0q6-7 12 0M${x + 40} ${y + 14}q5-5 9 0q4-5 9 0M${x + 62} ${y - 8}q5-5 9 0q4-5 9 0" fill="none" stroke="#fff" stroke-width="2.2" stroke-linecap="round"/>`;

// Letters: one line each, as painted by hand on a shop's wall. Fonts differ between machines; these don't.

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
  let width = 0;
  let last = 0;
  let path = '';
  for (const mark of text.toUpperCase().normalize('NFD')) {
    const accent = accents[mark];
    if (accent) {
      path += `<path transform="translate(${width - last - 4.5} 0)" d="${accent(last / 2)}"/>`;
      continue;
    }
    const [stroke, wide] = letters[mark] ?? ['', 4];
    path += `<path transform="translate(${width} 0)" d="${stroke}"/>`;
    width += wide + 4.5;
    last = wide;
  }
  const scale = size / 14;
  return `<g transform="translate(${x - ((width - 4.5) * scale) / 2} ${y - size / 2}) scale(${scale})" fill="none" stroke="${color}" stroke-width="${weight}" stroke-linecap="round" stroke-linejoin="round">${path}</g>`;
}
