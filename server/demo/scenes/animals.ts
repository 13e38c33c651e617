/*
 * Builds pictures as strings of SVG on a ground of 400 by 400, which render later scales to the
 * pixels asked for. Later pieces paint over earlier ones, so the order of the arguments to square
 * decides what is in front. Heads and lost things are drawn around 0,0, with negative y upwards,
 * and get their place from at. Every option has a default, so each function can be called with
 * nothing.
 */
import { at, type Drawing, oneOf, pot, shadow, square, stones, tiles, times } from './brushes';
import { bird } from './figures';

/** A dog that sits at the door and has decided to stay. */
export function dogPortrait({
  coat = '#d69a55',
  patch = '#f3dcb8',
  wall = '#7fb2bd',
  scarf = '#e2483d',
  ears = 'one' as 'one' | 'both' | 'down',
} = {}): Drawing {
  // Laid over the coat half transparent, it gives a darker shade of whatever coat is chosen.
  const dark = '#3b2a20';
  // Side is -1 for the left ear and 1 for the right, and mirrors every x: the tip is at -58,-96 or
  // 58,-96. A minus sign is enough to separate two numbers in a path, but a positive y needs a
  // space before it.
  const up = (side: number) =>
    `<path d="M${side * 28}-42L${side * 58}-96Q${side * 70}-62 ${side * 56}-26z" fill="${coat}"/>
      <path d="M${side * 38}-48L${side * 55}-78Q${side * 60}-58 ${side * 52}-38z" fill="${dark}" opacity=".35"/>`;
  // The path tag is left open so that it can be used twice: once filled with the coat, then again
  // in the dark colour at 0.4, which sets the flap off from the head.
  const down = (side: number) => {
    const ear = `<path d="M${side * 30}-46Q${side * 66}-66 ${side * 78}-22Q${side * 80} 12 ${side * 60} 8Q${side * 50}-14
      ${side * 46}-24z"`;
    return `${ear} fill="${coat}"/>${ear} fill="${dark}" opacity=".4"/>`;
  };
  // From back to front: wall, pavement, tail, body, legs, scarf, head. The tail comes before the
  // body, which hides its root. Ears put before the head's ellipse have their roots covered by it.
  // With 'one', only the left ear goes there; the right one hangs and is added after the ellipse,
  // so that it falls across the head.
  return square(
    `<rect width="400" height="400" fill="${wall}"/><path d="M400 0v330L150 0z" fill="#fff" opacity=".1"/>`,
    tiles(0, 250, 400, 84),
    `<rect y="332" width="400" height="68" fill="#bfa98f"/><path d="M0 335h400" stroke="#8f7a63" stroke-width="6"/>`,
    pot(54, 352, 1.7, 0),
    shadow(206, 374, 110, 10),
    `<path d="M268 350q66 10 58-58" fill="none" stroke="${coat}" stroke-width="20" stroke-linecap="round"/>`,
    `<path d="M204 170Q124 196 118 330Q118 374 150 374H262Q294 374 290 330Q284 196 204 170z" fill="${coat}"/>`,
    `<path d="M204 214Q168 232 172 300Q188 330 204 330T236 300Q240 232 204 214z" fill="${patch}"/>`,
    `<path d="M182 268v94M226 268v94" stroke="${coat}" stroke-width="30" stroke-linecap="round"/>
      <path d="M204 280v84" stroke="${dark}" stroke-width="3" opacity=".35"/>
      <g fill="${patch}"><ellipse cx="180" cy="370" rx="22" ry="11"/><ellipse cx="228" cy="370" rx="22" ry="11"/></g>
      <path d="M173 368v8M184 368v8M221 368v8M232 368v8" stroke="${dark}" stroke-width="2" opacity=".5"/>`,
    `<path d="M148 204q56 34 112 0l6 18q-30 16-46 18l-16 34-16-34q-16-2-46-18z" fill="${scarf}"/>`,
    at(
      204,
      150,
      `${ears === 'both' ? up(-1) + up(1) : ears === 'down' ? down(-1) + down(1) : up(-1)}<ellipse rx="62" ry="58" fill="${coat}"/>
        ${ears === 'one' ? down(1) : ''}
        <path d="M0-58q14 30 10 50h-20q-4-20 10-50z" fill="${patch}"/><ellipse cy="24" rx="34" ry="28" fill="${patch}"/>
        <g fill="#2a1c17"><ellipse cx="-26" cy="-8" rx="7" ry="8.5"/><ellipse cx="26" cy="-8" rx="7" ry="8.5"/>
        <path d="M-12 8q12-8 24 0q-2 13-12 14q-10-1-12-14z"/></g><g fill="#fff"><circle cx="-24" cy="-11" r="2.4"/>
        <circle cx="28" cy="-11" r="2.4"/><ellipse cx="-3" cy="9" rx="4" ry="1.8" opacity=".6"/></g>
        <path d="M-8 36q8 26 16 0z" fill="#e8707a"/>
        <path d="M0 22v10M-20 32q12 10 20 0q8 10 20 0" fill="none" stroke="#2a1c17" stroke-width="3" stroke-linecap="round"/>
        <path d="M-36-24q8-7 16-3M20-27q8-4 16 3" stroke="${dark}" stroke-width="3.5" fill="none" opacity=".6" stroke-linecap="round"/>`,
    ),
  );
}

/** A cat on a windowsill, above such things. */
export function catPortrait({
  coat = '#e8953f',
  stripes = '#c9742a',
  chest = '#fbf0dc',
  wall = '#e9a08a',
  shutter = '#2f7f86',
  asleep = false,
} = {}): Drawing {
  // Here x is the middle of the eye, measured from the middle of the head. Asleep, the eye at -22
  // is a sagging line from -30 to -14; awake, it is an ellipse with a narrow upright pupil.
  const eye = (x: number) =>
    asleep
      ? `<path d="M${x - 8}-2q8 7 16 0" fill="none" stroke="#2a1c17" stroke-width="3" stroke-linecap="round"/>`
      : `<ellipse cx="${x}" cy="-3" rx="8" ry="9" fill="#d8e07a"/><ellipse cx="${x}" cy="-3" rx="2.6" ry="8" fill="#1d1f18"/>`;
  // Each shutter is 62 wide and touches the window frame, which runs from 84 to 316: the left one
  // covers 22 to 84, the right one 316 to 378. A slat is 44 long, which leaves 9 on both sides.
  // Each starts with its own M, so one path holds them all.
  const slats = (x: number) =>
    `<rect x="${x}" y="34" width="62" height="252" fill="${shutter}"/>
      <path d="${times(9, (i) => `M${x + 9} ${58 + i * 25}h44`)}" stroke="#1d2f33" stroke-width="4" opacity=".3"/>`;
  // The sill follows the body and hides its lower edge: the body ends at 292, the sill begins at
  // 288. Tail and paws come after the sill, so the tail hangs down in front of it and the paws
  // rest on its edge. Moving the sill to the end would cut both off.
  return square(
    `<rect width="400" height="400" fill="${wall}"/><rect x="84" y="26" width="232" height="268" fill="#fbf3e4"/>
      <rect x="96" y="38" width="208" height="256" fill="#35505c"/><path d="M96 150L190 38h44L96 204z" fill="#fff" opacity=".1"/>`,
    slats(22),
    slats(316),
    `<path d="M112 292q-20-78 32-100q80-22 132 10q40 30 24 90z" fill="${coat}"/>
      <path d="M150 196q10 22 4 44M184 190q8 22 2 46M218 190q6 22 0 46
        M250 200q4 18-2 36" stroke="${stripes}" stroke-width="9" stroke-linecap="round" fill="none"/>`,
    `<rect x="66" y="288" width="268" height="18" rx="3" fill="#fbf3e4"/>
      <path d="M66 306h268" stroke="#3b2a3d" stroke-width="4" opacity=".15"/>`,
    `<path d="M284 284q30 14 22 50t-26 30" fill="none" stroke="${coat}" stroke-width="17" stroke-linecap="round"/>
      <path d="M303 318l14 5M297 344l14 6" stroke="${stripes}" stroke-width="7"/>`,
    `<ellipse cx="158" cy="290" rx="24" ry="11" fill="${chest}"/><ellipse cx="206" cy="290" rx="24" ry="11" fill="${chest}"/>`,
    at(
      162,
      220,
      `<path d="M-50-24L-46-72L-16-46zM50-24L46-72L16-46z" fill="${coat}"/>
        <path d="M-42-38L-40-58L-26-46zM42-38L40-58L26-46z" fill="#e8a0a0"/><ellipse rx="54" ry="46" fill="${coat}"/>
        <path d="M0-46v18M-15-44l3 14M15-44l-3 14M-54-2l15 2M54-2l-15 2M-50 14l13-2
          M50 14l-13-2" stroke="${stripes}" stroke-width="6" stroke-linecap="round"/>
        <ellipse cy="19" rx="24" ry="17" fill="${chest}"/>${eye(-22)}${eye(22)}
        <path d="M-6 9h12l-6 7z" fill="#d9707a"/>
        <path d="M0 16v4M-11 23q7 5 11-3q4 8 11 3" stroke="#2a1c17" stroke-width="2.4" fill="none" stroke-linecap="round"/>
        <path d="M-28 15l-40-6M-28 21l-40 4M28 15l40-6M28 21l40 4" stroke="#fff" stroke-width="1.6" opacity=".8"/>`,
    ),
    pot(366, 392, 1.5, 1),
    pot(40, 394, 1.4, 0, '#5f8fb5'),
  );
}

/** Something small on the pavement that somebody misses. */
export function lost({ thing = 'keys' as 'keys' | 'wallet' | 'toy' | 'umbrella' | 'glasses', ground = 0 } = {}): Drawing {
  // All five are built on each call and one is picked. Write their colours as lower-case hex: the
  // shadow is made from the same string by replacing those, and a named colour would keep its hue
  // there.
  const art = {
    keys: `<circle cx="-6" cy="-46" r="30" fill="none" stroke="#aab3b6" stroke-width="7"/><g fill="#d6a93a">
      <path d="M-16-22l18-4 14 92-8 8-10-8 6-8-8-8 6-8-8-8z"/></g><g fill="#aab3b6">
      <path d="M14-26l14-10 52 74-4 12-12-2 1-11-10-1 0-11-10-2z"/></g>
      <path d="M-34-28q-34 18-38 54" stroke="#7a3b2a" stroke-width="5" fill="none"/><g transform="translate(-72 56)">
      <path d="M-24-12q0-22 24-22t24 22q0 30-24 30t-24-30z" fill="#2f9e6b"/>
      <path d="M-15-34q-9-11-2-17M15-34q9-11 2-17" stroke="#2f9e6b" stroke-width="7" stroke-linecap="round"/><g fill="#fff">
      <circle cx="-9" cy="-16" r="6"/><circle cx="9" cy="-16" r="6"/></g><circle cx="-8" cy="-16" r="3" fill="#1d1f18"/>
      <circle cx="10" cy="-16" r="3" fill="#1d1f18"/><path d="M-10 1q10 9 20 0" stroke="#1d1f18" stroke-width="3" fill="none"/></g>`,
    wallet: `<g transform="rotate(-12)"><rect x="-92" y="-58" width="184" height="122" rx="12" fill="#7a4a2c"/>
      <rect x="-82" y="-48" width="164" height="102" rx="8" fill="none" stroke="#c98f4e" stroke-width="3" stroke-dasharray="9 6"/>
      <path d="M92-16H44a18 18 0 0 0 0 40h48z" fill="#5f3820"/><circle cx="50" cy="4" r="7" fill="#d6a93a"/>
      <path d="M-64-58l6-22h92l4 22z" fill="#8fb9c9"/><path d="M-58-70h90" stroke="#fff" stroke-width="4" opacity=".6"/></g>`,
    toy: `<g transform="rotate(14)"><path d="M-30-60q-20-90-2-92q20 0 16 78M30-60q20-90 2-92q-20 0-16 78" fill="#e8c1b4"/>
      <path d="M-24-74q-10-60-2-64M24-74q10-60 2-64" stroke="#e87a9a" stroke-width="9" stroke-linecap="round" fill="none"/>
      <path d="M-42 20q-36 20-44 46M42 20q36 20 44 46M-24 76l-12 46
        M24 76l12 46" stroke="#e8c1b4" stroke-width="28" stroke-linecap="round"/><ellipse cy="46" rx="48" ry="56" fill="#e8c1b4"/>
      <ellipse cy="54" rx="27" ry="33" fill="#fbf0dc"/><ellipse cy="-38" rx="54" ry="48" fill="#e8c1b4"/>
      <circle cx="-20" cy="-42" r="6" fill="#2a1c17"/><path d="M13-49l14 14m0-14l-14 14" stroke="#2a1c17" stroke-width="4"/>
      <path d="M-6-26h12l-6 8z" fill="#e87a9a"/><path d="M0-18v6m-10 2q10 8 20 0" stroke="#2a1c17" stroke-width="3" fill="none"/>
      <path d="M-34 0q34 18 68 0l4 12q-38 18-76 0z" fill="#2f6fc0"/></g>`,
    umbrella: `<g transform="rotate(-38)"><path d="M-130 0H116" stroke="#4a3a33" stroke-width="7"/>
      <path d="M116 0q26 0 26 18t-18 16" stroke="#c98f4e" stroke-width="12" fill="none" stroke-linecap="round"/>
      <path d="M-122 0Q-20-40 74-16v32Q-20 40-122 0z" fill="#e2483d"/><path d="M-122 0Q-20-14 74-6v12Q-20 14-122 0z" fill="#b93227"/>
      <path d="M18-28v56" stroke="#fbf4e8" stroke-width="9"/></g>`,
    glasses: `<g transform="rotate(10)" fill="none">
      <path d="M-92 6L-112-64M92 6L112-64" stroke="#7a3b2a" stroke-width="10" stroke-linecap="round"/>
      <circle cx="-50" cy="10" r="42" fill="#cfe3e6" fill-opacity=".6" stroke="#7a3b2a" stroke-width="11"/>
      <circle cx="50" cy="10" r="42" fill="#cfe3e6" fill-opacity=".6" stroke="#7a3b2a" stroke-width="11"/>
      <path d="M-10 4q10-12 20 0" stroke="#7a3b2a" stroke-width="9"/>
      <path d="M-72 22l30-38M28 22l30-38" stroke="#fff" stroke-width="7" opacity=".8"/></g>`,
  }[thing];
  // The same number picks from these and from the single colours passed beside them to stones, so
  // a new ground needs an entry in both lists, at the same position.
  const grounds = [
    ['#e5cfae', '#ead7b9', '#dfc6a2'],
    ['#aeb6b4', '#bcc4c1', '#a3acaa'],
    ['#d9a58a', '#e0b096', '#d09a7e'],
  ];
  // The shadow is the thing again in black, 10 to the right and 14 down, and comes first so that
  // the thing covers it. Its opacity is set on the group, so overlapping parts don't add up to
  // darker spots. What has no fill stays empty, so the ring of the keys casts a ring.
  return square(
    stones(0, 400, oneOf(grounds, ground), oneOf(['#cfb48c', '#8f9997', '#b98468'], ground)),
    `<path d="M0 0h120L0 170z" fill="#4f8a69" opacity=".35"/>`,
    `<g opacity=".2" transform="translate(210 218)">${art.replace(/#[0-9a-f]+/g, '#000')}</g>`,
    at(200, 204, art),
    bird(338, 92, 2, '#8b97a3'),
    `<path d="M60 330q14-22 34-10q-8 22-34 10z" fill="#e0a81e"/>`,
  );
}
