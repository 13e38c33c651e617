import { at, chance, type Drawing, landscape, oneOf, shadow, square, tiles, times } from './brushes';

type Cloth = 'stripes' | 'checks' | 'wood' | 'tiles';

const table = (cloth: Cloth, color: string) =>
  ({
    stripes: `<rect width="600" height="400" fill="#f3ead7"/>
      ${times(14, (i) => `<rect x="${i * 44 + 22}" width="22" height="400" fill="${color}"/>`)}`,
    checks: `<rect width="600" height="400" fill="#fbf4e8"/>
      ${times(
        15,
        (i) => `<rect x="${i * 44}" width="22" height="400" fill="${color}"
            opacity=".5"/>`,
      )}${times(10, (i) => `<rect y="${i * 44}" width="600" height="22" fill="${color}" opacity=".5"/>`)}`,
    wood: `<rect width="600" height="400" fill="#b98450"/>
      ${times(
        7,
        (i) => `<rect y="${i * 60}" width="600" height="57" fill="${i % 2 ? '#c4925c' : '#bd8a55'}"/>
          <path d="M${80 * chance(i)} ${i * 60 + 20}h${120 + 200 * chance(i, 2)}M${240 + 80 * chance(i, 3)} ${i * 60 + 40}h140"
            stroke="#a3723f" stroke-width="2" opacity=".6"/>`,
      )}`,
    tiles: tiles(0, 0, 600, 400),
  })[cloth];

const round = (x: number, y: number, r: number, color: string, rim = '') =>
  `<circle cx="${x + r * 0.06}" cy="${y + r * 0.1}" r="${r}" fill="#2b2033" opacity=".25"/>
    <circle cx="${x}" cy="${y}" r="${r}" fill="${color}"/>
    ${rim && `<circle cx="${x}" cy="${y}" r="${r * 0.88}" fill="none" stroke="${rim}" stroke-width="${r / 22}"/>`}`;

/** Things spread over a round bowl, none outside it. */
const scatter = (count: number, r: number, draw: (i: number) => string, seed = 0) =>
  times(count, (i) => {
    const angle = i * 2.4 + seed;
    const far = r * Math.sqrt((i + 0.5) / count);
    return at(far * Math.cos(angle), far * Math.sin(angle), draw(i), 1, Math.round(i * 67));
  });

/** A basket of fruit for each corner, as the market sells it. */
export function baskets({ cloth = '#3f8f8a', seed = 0 } = {}): Drawing {
  const fruit = [
    `<ellipse rx="17" ry="13" fill="#f0a22e"/><path d="M-17 0a17 13 0 0 1 20-12.8c-8 4-12 12-8 24A17 13 0 0 1-17 0z" fill="#dd5a3a"/>
      <ellipse cx="6" cy="-5" rx="4" ry="2.5" fill="#fbd488"/>`,
    '<circle r="11.5" fill="#8fbf4a"/><circle cx="-3" cy="-4" r="3" fill="#c9e58f"/>',
    `<path d="M-9-6l4-7h9l3 7z" fill="#5f6b3c"/><path d="M-13-4q13-8 26 0q2 17-13 19q-15-2-13-19z" fill="#e2412f"/>
      <path d="M-7 2q0 7 4 9" stroke="#f8a08a" stroke-width="3" fill="none" stroke-linecap="round"/>`,
    '<circle r="9" fill="#c22d3f"/><circle cx="-2" cy="-3" r="2" fill="#f2a0a8"/>',
    `<path d="M-18 4q18 12 36-6q-2-6-6-6q-10 12-28 6z" fill="#f7cf45"/><path d="M12-8l4-5" stroke="#7a5a2c" stroke-width="4"/>`,
    `<circle r="15" fill="#e8833a"/><circle r="12" fill="#f09a4a"/><circle cy="-9" r="2.5" fill="#4f8a69"/>`,
    `<ellipse rx="15" ry="17" fill="#5f3b7a"/><ellipse cx="-4" cy="-6" rx="3" ry="5" fill="#9a78b5"/>`,
  ];
  const basket = (x: number, y: number, r: number, i: number) =>
    `<circle cx="${x + 6}" cy="${y + 9}" r="${r}" fill="#173f3f" opacity=".28"/><circle cx="${x}" cy="${y}" r="${r}" fill="#c98f4e"/>
      <circle cx="${x}" cy="${y}" r="${r - 5}" fill="none" stroke="#e2b273" stroke-width="4" stroke-dasharray="9 6"/>
      <circle cx="${x}" cy="${y}" r="${r - 10}" fill="#8a5a2c"/>` +
    at(
      x,
      y,
      scatter(Math.round((r * r) / 330), r - 24, () => oneOf(fruit, i + seed), i),
    );
  return square(
    table('stripes', cloth),
    basket(120, 124, 104, 0),
    basket(318, 60, 66, 3),
    basket(312, 232, 96, 2),
    basket(112, 326, 84, 1),
    basket(262, 390, 54, 5),
  );
}

/** Coffee with what belongs beside it. */
export function coffee({
  beside = 'tapioca' as 'tapioca' | 'pao' | 'cuscuz' | 'bolo' | 'rolo',
  cloth = 'checks' as Cloth,
  color = '#e2483d',
} = {}): Drawing {
  const dish = {
    tapioca:
      `<path d="M-78 20a78 66 0 0 1 156 0z" fill="#fffaf0"/>
        <path d="M-78 20a78 66 0 0 1 156 0l-6 10h-144z" fill="none" stroke="#eadfc8" stroke-width="3"/>
        <path d="M-74 20q20 18 40 6t38 8t34-6t34-8z" fill="#f7cf72"/><path d="M-50 27q10 10 22 0M10 30q12 10 26 0" fill="#fbf4e8"/>` +
      times(
        12,
        (i) => `<circle cx="${-52 + i * 9.5}" cy="${-6 - 26 * Math.sin((i / 11) * 3.1) + 12 * chance(i)}" r="2.5" fill="#d9b98a"/>`,
      ),
    pao: `<ellipse cx="-24" cy="-14" rx="52" ry="28" transform="rotate(-18)" fill="#d99a4e"/>
      <path d="M-58-2q36-20 76-18" stroke="#f3d9a6" stroke-width="8" fill="none" stroke-linecap="round"/>
      <ellipse cx="24" cy="36" rx="50" ry="26" transform="rotate(-10)" fill="#f6e3b8"/>
      <ellipse cx="24" cy="36" rx="50" ry="26" transform="rotate(-10)" fill="none" stroke="#c98f4e" stroke-width="6"/>
      <path d="M6 34q20-14 44-10l-4 16q-20-2-32 6z" fill="#ffe074"/>`,
    cuscuz:
      `<circle r="52" fill="#f5c63c"/><circle r="52" fill="none" stroke="#e0ab22" stroke-width="5" stroke-dasharray="5 6"/>` +
      times(
        40,
        (i) =>
          `<circle cx="${46 * Math.sqrt(chance(i)) * Math.cos(i)}" cy="${46 * Math.sqrt(chance(i)) * Math.sin(i)}" r="2.2"
              fill="#e0ab22"/>`,
      ) +
      `<path d="M-24-14h48v30h-48z" fill="#fff6dc"/><path d="M-24-14h48v8h-48z" fill="#e9b85c"/>
        <circle cx="56" cy="40" r="17" fill="#fff"/><circle cx="56" cy="40" r="8" fill="#f2a02e"/>`,
    bolo:
      `<path d="M-60 34L-18-48L70 20z" fill="#e9b45e"/><path d="M-60 34L70 20l-2 20L-58 54z" fill="#b9743a"/>
        <path d="M-18-48L70 20l-14 1L-14-32L-46 32l-14 2z" fill="#8a4f26"/>` +
      times(9, (i) => `<circle cx="${-20 + 50 * chance(i)}" cy="${-8 + 26 * chance(i, 4)}" r="3" fill="#8a4f26"/>`),
    rolo: times(3, (i) =>
      at(
        [-34, 32, -4][i] ?? 0,
        [-24, -18, 34][i] ?? 0,
        `<circle r="34" fill="#f2d39a"/><path d="M0 0q6-7 10 1t-9 14t-20-10t12-24t31 10" fill="none" stroke="#a8432f" stroke-width="3.5"/>
          <circle r="34" fill="none" stroke="#e3b265" stroke-width="3"/>`,
        1,
        i * 80,
      ),
    ),
  }[beside];
  return square(
    table(cloth, color),
    round(158, 214, 122, '#fbf4e8', '#5f8fb5'),
    at(158, 212, dish, 1.25),
    round(316, 110, 64, '#fbf4e8', '#5f8fb5'),
    `<path d="M352 82l26-20" stroke="#fff" stroke-width="13" stroke-linecap="round"/><circle cx="316" cy="110" r="45" fill="#fff"/>
      <circle cx="316" cy="110" r="37" fill="#5b3320"/>
      <path d="M296 98q18-18 38-4" stroke="#9a6540" stroke-width="5" fill="none" stroke-linecap="round"/>`,
    `<path d="M310 236v104" stroke="#aab3b6" stroke-width="8" stroke-linecap="round"/>
      <ellipse cx="310" cy="230" rx="13" ry="20" fill="#c3cbcd"/>
      <path d="M350 230v110" stroke="#aab3b6" stroke-width="8" stroke-linecap="round"/><path d="M343 212h14v34h-14z" fill="#c3cbcd"/>`,
    at(
      60,
      60,
      `<path d="M0 0q-30-8-26-34q26 4 26 34zM0 0q2-30 28-30q2 26-28 30z" fill="#4f8a69"/><circle r="11" fill="#e87a9a"/>
        <circle r="4" fill="#f7c531"/>`,
    ),
  );
}

/** A full bowl from above: what it is decides all that is in it. */
export function bowl({
  of = 'acai' as 'acai' | 'feijoada' | 'moqueca' | 'caldo' | 'salada' | 'pizza' | 'arroz',
  cloth = 'wood' as Cloth,
  color = '#2f7f86',
} = {}): Drawing {
  const dish = {
    acai: () =>
      round(0, 0, 128, '#a9743a') +
      `<circle r="110" fill="#47214f"/>
        <path d="M-80-40q50-50 130-20" stroke="#6b3a75" stroke-width="12" fill="none" stroke-linecap="round"/>` +
      times(6, (i) =>
        at(
          -70 + i * 22,
          -44 + i * 4,
          `<circle r="19" fill="#fff1c4"/><circle r="15" fill="#fbe08a"/><path d="M-4-2v4M4-2v4M0-5v3" stroke="#8a6a2c" stroke-width="2"/>`,
        ),
      ) +
      at(
        34,
        44,
        scatter(44, 44, (i) => `<rect x="-5" y="-3" width="10" height="6" rx="2" fill="${i % 2 ? '#d99a4e' : '#e9bd7a'}"/>`),
      ) +
      times(4, (i) =>
        at(
          -66 + i * 20,
          38 + (i % 2) * 20,
          `<path d="M-10-6q10-8 20 0q2 14-10 18q-12-4-10-18z" fill="#e2412f"/>
            <path d="M-6-9l6 4 6-4" stroke="#4f8a69" stroke-width="4" fill="none"/>`,
        ),
      ),
    feijoada: () =>
      round(0, 0, 128, '#7a4030') +
      '<circle r="112" fill="#3a211c"/>' +
      scatter(60, 100, () => `<ellipse rx="9" ry="6" fill="#241311"/><ellipse cx="-2" cy="-2" rx="3" ry="1.5" fill="#6b4a44"/>`) +
      at(-36, -28, `<path d="M-24-12h48v26h-48z" fill="#a8493a"/><path d="M-24-4h48M-24 5h48" stroke="#e8b0a0" stroke-width="4"/>`, 1, 20) +
      at(40, 24, '<circle r="20" fill="#b5533a"/><circle r="15" fill="#d0705a"/>') +
      at(-10, 50, '<circle r="18" fill="#b5533a"/><circle r="13" fill="#d0705a"/>') +
      at(48, -44, '<path d="M0 0q-4-30 26-30q2 28-26 30z" fill="#4f8a69"/>') +
      at(
        150,
        -70,
        `<circle r="48" fill="#f2a02e"/><circle r="42" fill="#ffc45e"/>
          <path d="M0-40v80M-40 0h80M-28-28l56 56M28-28l-56 56" stroke="#fff1c4" stroke-width="4"/>`,
        0.8,
      ),
    moqueca: () =>
      round(0, 0, 128, '#23272c') +
      `<path d="M-150-16h30v32h-30zM120-16h30v32h-30z" fill="#23272c"/><circle r="112" fill="#ef9a2e"/>
        <path d="M-84-30q60-60 150-16" stroke="#f9c063" stroke-width="10" fill="none" stroke-linecap="round"/>` +
      times(5, (i) =>
        at(
          -52 + (i % 3) * 50,
          -34 + Math.floor(i / 3) * 62,
          `<path d="M-26-14h44q14 14 0 28h-44z" fill="#fff3e0"/><path d="M-20-6h34M-20 4h34" stroke="#f3cfa8" stroke-width="3"/>`,
          1,
          i * 40,
        ),
      ) +
      times(7, (i) =>
        at(
          92 * Math.cos(i * 0.9),
          80 * Math.sin(i * 0.9),
          `<circle r="15" fill="none" stroke="${oneOf(['#d0402f', '#4f8a69', '#f7cf45'], i)}" stroke-width="7"/>`,
        ),
      ) +
      scatter(26, 96, () => '<path d="M-5 0q5-8 10 0q-5 6-10 0z" fill="#35704f"/>'),
    caldo: () =>
      round(0, 0, 112, '#f0e2c2', '#c0492f') +
      `<circle r="88" fill="#c9813a"/>
        <path d="M-54-34q44-36 100-6" stroke="#e5a860" stroke-width="9" fill="none" stroke-linecap="round"/>` +
      scatter(20, 70, (i) =>
        i % 3
          ? '<path d="M-5 0q5-8 10 0q-5 6-10 0z" fill="#4f8a69"/>'
          : '<rect x="-7" y="-5" width="14" height="10" rx="2" fill="#f6dfae"/>',
      ),
    salada: () =>
      round(0, 0, 124, '#fbf4e8', '#2f7f86') +
      scatter(26, 86, (i) => `<path d="M-26 0q26-34 52 0q-26 26-52 0z" fill="${i % 2 ? '#7fae4a' : '#5f9a4a'}"/>`) +
      scatter(9, 74, () => '<circle r="15" fill="#e2412f"/><circle r="11" fill="#f07a5f"/>', 1) +
      scatter(6, 60, () => '<circle r="16" fill="none" stroke="#a05a9a" stroke-width="5"/>', 2),
    arroz: () =>
      round(0, 0, 122, '#c0492f') +
      '<path d="M-146-14h30v28h-30zM116-14h30v28h-30z" fill="#c0492f"/><circle r="106" fill="#f3ead7"/>' +
      scatter(210, 98, (i) => `<ellipse rx="8" ry="3.2" fill="${i % 3 ? '#fffdf6' : '#e6d9bd'}"/>`) +
      scatter(16, 84, () => '<path d="M-6 0q6-9 12 0q-6 7-12 0z" fill="#4f8a69"/>', 1),
    pizza: () =>
      round(0, 0, 132, '#c98f4e') +
      '<circle r="120" fill="#e0a04a"/><circle r="106" fill="#f7d36a"/>' +
      scatter(13, 92, () => '<circle r="17" fill="#c9402f"/><circle cx="-4" cy="-4" r="4" fill="#e8806a"/>') +
      scatter(12, 96, () => '<circle r="7" fill="#2a2f33"/><circle r="3" fill="#f7d36a"/>', 1) +
      scatter(9, 84, () => '<path d="M-14 0q14-16 28 0q-14 12-28 0z" fill="#4f8a69"/>', 2) +
      '<path d="M0 0L128-36M0 0L104 82" stroke="#b9743a" stroke-width="5"/>',
  }[of]();
  return square(
    table(cloth, color),
    at(196, 204, dish),
    `<path d="M366 110v200" stroke="#7a4a2c" stroke-width="10" stroke-linecap="round"/>
      <ellipse cx="366" cy="104" rx="17" ry="27" fill="#8a5a32"/>`,
  );
}

/** Somebody's birthday, or just a Tuesday. */
export function cake({ icing = '#e87a9a', sponge = '#e9b45e', wall = '#b9cfa8', candles = 3, layers = 2 } = {}): Drawing {
  const layer = (i: number) => {
    const half = 112 - i * 30;
    const y = 318 - i * 70;
    const drips = times(
      Math.round(half / 12),
      (n) => `q${half / Math.round(half / 12)} ${14 + 14 * chance(n, i)} ${(half * 2) / Math.round(half / 12)} 0`,
    );
    return `<path d="M${200 - half} ${y}v-70h${half * 2}v70q-${half} 14-${half * 2} 0z" fill="${sponge}"/>
      <path d="M${200 - half} ${y - 30}h${half * 2}" stroke="#fff3e0" stroke-width="7"/>
      <path d="M${200 - half} ${y - 56}${drips}v-12q-${half}-18-${half * 2} 0z" fill="${icing}"/>`;
  };
  const top = 318 - layers * 70;
  return square(
    `<rect width="400" height="400" fill="${wall}"/>
      <path d="M0 40q200 70 400 0" stroke="#fff" stroke-width="2.5" fill="none"/>
      ${times(
        11,
        (i) => `<path d="M${i * 37} ${44 + 1.35 * (i + 0.5) * (10.5 - i) - 6}h28l-14 26z"
            fill="${oneOf(['#e2483d', '#f7c531', '#2f7f86', '#fbf4e8'], i)}"/>`,
      )}`,
    `<rect y="340" width="400" height="60" fill="#fbf4e8"/>${times(20, (i) => `<circle cx="${i * 22}" cy="340" r="11" fill="#fbf4e8"/>`)}`,
    shadow(200, 356, 130, 9),
    `<path d="M64 326h272l-26 16H90z" fill="#cfe3e6"/><path d="M186 340h28l10 20h-48z" fill="#a9cdd2"/>`,
    times(layers, layer),
    times(candles, (i) => {
      const x = 200 + (i - (candles - 1) / 2) * 24;
      return `<path d="M${x - 4} ${top + 2}v-36h8v36z" fill="${oneOf(['#2f7f86', '#f7c531', '#e2483d'], i)}"/>
        <path d="M${x} ${top - 56}q11 14 0 20q-11-6 0-20z" fill="#ffb52e"/>
        <path d="M${x} ${top - 48}q5 8 0 11q-5-3 0-11z" fill="#fff1c4"/>`;
    }),
    times(7, (i) => `<circle cx="${106 + i * 31}" cy="${252 + 5 * Math.sin(i)}" r="7" fill="${i % 2 ? '#fbf4e8' : '#e2412f'}"/>`),
  );
}

/** Ice lollies in every colour that August forgot. */
export function lollies({ wall = '#8fc9d2', seed = 0 } = {}): Drawing {
  const flavours = [
    ['#e2483d', '#f2877c'],
    ['#f7c531', '#fbe08a'],
    ['#7fae4a', '#a9cf7a'],
    ['#e87a9a', '#f5b0c4'],
    ['#6b3a75', '#9a6aa5'],
    ['#fbf4e8', '#ffffff'],
    ['#7a4a2c', '#a5714c'],
  ];
  return landscape(
    `<rect width="600" height="400" fill="${wall}"/>
      ${times(
        30,
        (i) => `<circle cx="${(i % 10) * 66 + (Math.floor(i / 10) % 2) * 33}" cy="${40 + Math.floor(i / 10) * 150}" r="6"
            fill="#fff" opacity=".35"/>`,
      )}`,
    times(5, (i) => {
      const [deep, pale] = oneOf(flavours, i + seed) as [string, string];
      const bite =
        i === 3
          ? `<g fill="${wall}"><circle cx="36" cy="-92" r="13"/><circle cx="30" cy="-74" r="11"/><circle cx="20" cy="-100" r="13"/></g>`
          : '';
      return at(
        84 + i * 108,
        210,
        `<path d="M-32 84v-136a36 36 0 0 1 72 0v136q0 9-9 9h-54q-9 0-9-9z" fill="#2b2033" opacity=".16" transform="translate(4 9)"/>
          <rect x="-8" y="80" width="16" height="74" rx="8" fill="#e3bd7c"/>
          <path d="M-36 84V-54a36 36 0 0 1 72 0v138q0 9-9 9h-54q-9 0-9-9z" fill="${deep}"/>
          <path d="M-18 66V-48M6 66V-48" stroke="${pale}" stroke-width="11" stroke-linecap="round"/>${bite}`,
        1,
        (i - 2) * 5,
      );
    }),
  );
}
