import { at, bright, chance, type Drawing, type Light, landscape, oneOf, palm, portrait, shadow, sky, times, under } from './brushes';
import { dog, gulls, neighbour, person } from './figures';

const sea = (
  top: number,
  height = 400,
) => `<defs><linearGradient id="sea" x1="0" y1="0" x2="0" y2="1"><stop stop-color="#2f86a3"/><stop offset=".6" stop-color="#57b3b8"/>
  <stop offset="1" stop-color="#a9dcd0"/></linearGradient></defs>
  <rect y="${top}" width="600" height="${height - top}" fill="url(#sea)"/>
  <g fill="#fff" opacity=".5">
  ${times(
    9,
    (i) => `<rect x="${560 * chance(i, 2)}" y="${top + 8 + i * 9}" width="${30 + 60 * chance(i)}" height="2.5"
          rx="1.2"/>`,
  )}</g>`;

const sand = (top: number, color = '#f0d7a6') =>
  `<path d="M0 ${top + 4}q75-18 150-2t150 0t150 0t150 0V500H0z" fill="#fff" opacity=".75"/>
    <path d="M0 ${top + 14}q75-18 150-2t150 0t150 0t150 0V500H0z" fill="${color}"/>
    ${times(40, (i) => `<circle cx="${600 * chance(i, 4)}" cy="${top + 30 + 150 * chance(i, 6)}" r="1.3" fill="#c9a56c"/>`)}`;

const raft = (x: number, y: number, size: number, sail: string) =>
  at(
    x,
    y,
    `<path d="M-6-6L4-104" stroke="#5b4636" stroke-width="3.5"/><path d="M4-104Q58-62 50-10Q22-18-4-12z" fill="${sail}"/>
      <path d="M2-80Q34-66 53-36M-1-46Q26-44 53-24" stroke="#fbf4e8" stroke-width="5" fill="none" opacity=".85"/>
      <path d="M-62-8q60 10 124-4l-9 14q-52 8-106 2z" fill="#8a5a32"/>
      <path d="M-56-2q54 7 112-3" stroke="#6b4426" stroke-width="2" fill="none"/>
      <path d="M-44-9v-14h14v14" fill="none" stroke="#6b4426" stroke-width="3"/>`,
    size,
  );

/** Sailing rafts, out at sea and back on the sand. */
export function rafts({ light = 'day' as Light, sails = ['#e2483d', '#f7c531', '#fbf4e8'], tall = false } = {}): Drawing {
  const bottom = tall ? 500 : 400;
  const low = tall ? 60 : 0;
  const art = [
    sky(light, [tall ? 290 : 470, 96], bottom),
    under(
      light,
      sea(214 + low, bottom),
      raft(92, 252 + low, 0.42, oneOf(sails, 1)),
      raft(304, 246 + low, 0.34, oneOf(sails, 2)),
      raft(500, 262 + low, 0.5, oneOf(sails, 0)),
      sand(286 + low),
      palm(30, 330 + low, 1.5, 16),
      palm(tall ? 386 : 574, 346 + low, 1.8, -18),
      shadow(250, 372 + low, 120, 8),
      raft(246, 370 + low, 1.75, oneOf(sails, 0)),
      person(352, 376 + low, 1.05, { pose: 'wave', top: '#fbf4e8', bottom: '#2f7f86', wears: 'shorts', skin: 3, hair: 'hat' }),
      // The crab is on its way to somewhere else.
      at(
        120,
        380 + low,
        `<path d="M-14-4l-8-8m8 10l-10-1m10 3l-8 5M14-4l8-8m-8 10l10-1m-10 3l8 5" stroke="#d0452f" stroke-width="2.5" fill="none"/>
          <ellipse rx="14" ry="8" fill="#e2553d"/><circle cx="-4" cy="-10" r="2" fill="#2a1c17"/>
          <circle cx="4" cy="-10" r="2" fill="#2a1c17"/><path d="M-4-9v4M4-9v4" stroke="#e2553d" stroke-width="2"/>`,
      ),
    ),
    gulls(light === 'night' ? -200 : 130, 130),
  ];
  return tall ? portrait(...art) : landscape(...art);
}

/** Football on the sand; two pairs of flip-flops are the goal. */
export function football({ light = 'dusk' as Light, teams = ['#e2483d', '#f7c531'] } = {}): Drawing {
  const player = (x: number, y: number, i: number, pose: 'run' | 'kick' | 'cheer' | 'stand', flip = false) =>
    shadow(x, y + 3, 26) +
    person(
      x,
      y,
      1.25,
      neighbour(i, {
        pose,
        top: oneOf(teams, i),
        bottom: '#fbf4e8',
        wears: 'shorts',
        hair: oneOf(['short', 'afro', 'bun', 'short'] as const, i),
      }),
      flip,
    );
  const sandals = (x: number) =>
    at(
      x,
      306,
      `<path d="M-12 4q0-16 7-16t6 16zM1 4q0-16 7-16t6 16z" fill="#2f6fc0"/>
        <path d="M-9-4l4-3 4 3M4-4l4-3 4 3" stroke="#fbf4e8" stroke-width="2" fill="none"/>`,
    );
  return landscape(
    sky(light, [300, 128]),
    under(
      light,
      sea(190),
      `<path d="M240 196h120M256 206h88M272 216h56" stroke="#fff1cf" stroke-width="5" stroke-linecap="round" opacity=".8"/>`,
      sand(240),
      palm(560, 300, 1.5, -14),
      sandals(70),
      sandals(176),
      player(122, 318, 3, 'cheer'),
      player(250, 352, 0, 'run', true),
      player(366, 342, 1, 'kick', true),
      player(470, 374, 2, 'run', true),
      dog(214, 384, 1.1, '#d69a55', true),
      shadow(312, 352, 14, 3),
      at(
        308,
        330,
        `<circle r="12" fill="#fff"/>
          <path d="M-4-4l4-3 5 3-2 5h-5zM-12 0l4 2M12 0l-5 0M0-12v4M-6 10l2-5
            M6 10l-2-5" fill="#2a2f33" stroke="#2a2f33" stroke-width="1.5"/>`,
      ),
    ),
  );
}

/** Parasols from above, on a good Sunday. */
export function parasols({ seed = 0 } = {}): Drawing {
  return portrait(
    `<rect width="400" height="500" fill="#f0d7a6"/><path d="M0 0h400v120q-50 26-100 6t-100 4t-100 0t-100 4z" fill="#fff"/>
      <path d="M0 0h400v106q-50 26-100 6t-100 4t-100 0t-100 4z" fill="#57b3b8"/>
      <path d="M0 0h400v52q-50 20-100 4t-100 4t-100 0t-100 4z" fill="#2f93a8"/>`,
    times(50, (i) => `<circle cx="${400 * chance(i, seed)}" cy="${150 + 350 * chance(i, 6)}" r="1.4" fill="#c9a56c"/>`),
    times(9, (i) => {
      const x = 62 + (i % 3) * 136 + 24 * chance(i, seed);
      const y = 196 + Math.floor(i / 3) * 122 + 26 * chance(i, seed + 2);
      const color = oneOf(bright, i + seed);
      const rib = (n: number) => `${40 * Math.cos((n * Math.PI) / 5)} ${40 * Math.sin((n * Math.PI) / 5)}`;
      const wedge = (n: number) => `<path d="M0 0L${rib(n)}A40 40 0 0 1 ${rib(n + 1)}z" fill="${n % 2 ? '#fbf4e8' : color}"/>`;
      const towel = oneOf(['#5f8fb5', '#e87a9a', '#7fae6a', '#f2a65a'], i + seed);
      return (
        `<rect x="${x + 12}" y="${y + 8}" width="26" height="58" rx="2" fill="${towel}"/>
          <path d="M${x + 12} ${y + 18}h26M${x + 12} ${y + 56}h26" stroke="#fbf4e8" stroke-width="4"/>
          <circle cx="${x + 8}" cy="${y + 10}" r="40" fill="#4a2f33" opacity=".18"/>` +
        at(x, y, `${times(10, wedge)}<circle r="3" fill="#5b4636"/>`)
      );
    }),
    at(
      330,
      66,
      `<ellipse rx="9" ry="15" fill="#fbf4e8" transform="rotate(60)"/><circle cx="-4" cy="2" r="6" fill="#8a5a3a"/>
        <path d="M6-6l14-6M4 6l12 9" stroke="#8a5a3a" stroke-width="4" stroke-linecap="round"/>`,
    ),
  );
}
