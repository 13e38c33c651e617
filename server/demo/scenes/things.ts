/*
 * Composes SVG markup for pictures of single objects, such as a sofa, a guitar or a bicycle, in
 * the setting that shows them off. Each exported function fills in defaults for its options,
 * paints the wall and floor or table first, then the shadow where there is one, then the object,
 * and passes the pieces to landscape, portrait or square. room supplies the interior for sofa and
 * guitar. display is the general case: it looks up ready markup by name in things and sets it on a
 * table. No call changes anything that a later call reads.
 */
import { at, awning, bright, chance, type Drawing, landscape, oneOf, portrait, pot, shadow, square, tiles, times } from './brushes';
import { cat } from './figures';

/** A corner of somebody's home, tidied for the photo. */
const room = (wall: string, floor = 300, height = 400) =>
  `<rect width="600" height="${height}" fill="${wall}"/><path d="M600 0v${floor}H330L200 0z" fill="#fff" opacity=".13"/>
    <rect y="${floor}" width="600" height="${height - floor}" fill="#c4925c"/>
    ${times(
      8,
      (i) => `<path d="M${i * 90 - 20} ${floor}l-40 ${height - floor}" stroke="#a87b45"
          stroke-width="2.5"/>`,
    )}<rect y="${floor - 12}" width="600" height="12" fill="#fbf4e8"/>`;

/**
 * color paints the sofa itself, while cushions brings a colour for each cushion and guest decides
 * whether the cat lies on it. An option left out, or given as undefined, takes its default.
 */
export function sofa({ color = '#2f7f86', wall = '#f2d7a0', cushions = ['#f7c531', '#e2483d'], guest = true } = {}): Drawing {
  // room keeps its own defaults here, a floor at 300 in a height of 400. Cushions sit 206 apart,
  // at x = 176 and 382, and turn about their own centres, 30 in and 28 down; a third would start
  // at 588, beyond the sofa. The first leans by -12 and later ones by 10. The cat follows the
  // cushions so that it lies in front of them. The arms are painted twice, the second time in thin
  // white, to set them off from the back.
  return landscape(
    room(wall),
    `<rect x="210" y="34" width="92" height="112" fill="#fbf4e8"/><rect x="218" y="42" width="76" height="96" fill="#f2a65a"/>
      <circle cx="256" cy="82" r="20" fill="#fff1cf"/><path d="M218 110q38-24 76 0v28h-76z" fill="#2f7f86"/>
      <rect x="322" y="50" width="64" height="78" fill="#fbf4e8"/><path d="M332 118q4-46 22-52q18 6 22 52z" fill="#7fae6a"/>`,
    `<path d="M70 330V110M48 330h44" stroke="#2a2f33" stroke-width="5"/><path d="M34 122l18-50h36l18 50z" fill="#fbf4e8"/>`,
    shadow(310, 352, 210, 10),
    `<path d="M130 338v14M490 338v14" stroke="#7a4a2c" stroke-width="10" stroke-linecap="round"/>
      <rect x="128" y="176" width="364" height="130" rx="26" fill="${color}"/>
      <path d="M310 182v76" stroke="#1d2f33" stroke-width="4" opacity=".2"/>
      <rect x="104" y="222" width="60" height="118" rx="24" fill="${color}"/>
      <rect x="456" y="222" width="60" height="118" rx="24" fill="${color}"/>
      <rect x="104" y="222" width="60" height="118" rx="24" fill="#fff" opacity=".12"/>
      <rect x="456" y="222" width="60" height="118" rx="24" fill="#fff" opacity=".12"/>
      <rect x="160" y="254" width="152" height="50" rx="12" fill="${color}"/>
      <rect x="308" y="254" width="152" height="50" rx="12" fill="${color}"/><path d="M160 304h300v34H160z" fill="${color}"/>
      <path d="M164 306h292" stroke="#1d2f33" stroke-width="4" opacity=".25"/>
      <rect x="160" y="254" width="300" height="12" rx="6" fill="#fff" opacity=".16"/>`,
    cushions
      .map(
        (tone, i) =>
          `<rect x="${176 + i * 206}" y="204" width="60" height="56" rx="12" fill="${tone}"
              transform="rotate(${i ? 10 : -12} ${206 + i * 206} 232)"/>`,
      )
      .join(''),
    guest ? cat(312, 258, 1.5, '#e8953f') : '',
    pot(560, 352, 2.1, 0),
  );
}

/**
 * Shows one phone from behind and one from the front. color paints the one seen from behind; the
 * front one keeps its dark case.
 */
export function phone({ color = '#2f6fc0', wall = '#f2a65a' } = {}): Drawing {
  // The phone on the left comes second and overlaps the other, and the two lean apart, by 12 and
  // -9. Each carries its own shadow as the first shape in its group, shifted right and down, so it
  // tilts along. The icons form two rows of four: i = 5 is column 1 of row 1, at x = -50 + 27 =
  // -23 and y = 64 + 28 = 92.
  return square(
    `<rect width="400" height="400" fill="${wall}"/><path d="M400 0v400H160z" fill="#fff" opacity=".14"/>`,
    at(
      238,
      206,
      `<rect x="-74" y="-134" width="150" height="284" rx="24" fill="#2b2033" opacity=".22"/>
        <rect x="-80" y="-146" width="150" height="284" rx="24" fill="${color}"/>
        <rect x="-70" y="-136" width="60" height="62" rx="16" fill="#fff" opacity=".22"/>
        <circle cx="-52" cy="-118" r="11" fill="#20242e"/><circle cx="-28" cy="-94" r="11" fill="#20242e"/>
        <circle cx="-50" cy="-120" r="3.5" fill="#8fb9c9"/><circle cx="-26" cy="-96" r="3.5" fill="#8fb9c9"/>
        <circle cx="-28" cy="-118" r="4" fill="#ffe9ab"/>
        <path d="M-5 20l14-12 14 12" stroke="#fff" stroke-width="6" fill="none" opacity=".6" stroke-linecap="round"
          stroke-linejoin="round"/>`,
      1,
      12,
    ),
    at(
      142,
      214,
      `<rect x="-66" y="-128" width="146" height="278" rx="24" fill="#2b2033" opacity=".22"/>
        <rect x="-74" y="-140" width="146" height="278" rx="24" fill="#20242e"/>
        <rect x="-66" y="-132" width="130" height="262" rx="17" fill="#dff1f2"/>
        <path d="M-66 20q60-40 130-8v101q0 17-17 17h-96q-17 0-17-17z" fill="#2f7f86"/><circle cx="22" cy="-42" r="24" fill="#ffdf8e"/>
        <rect x="-52" y="-114" width="60" height="8" rx="4" fill="#35505c"/>` +
        times(
          8,
          (i) =>
            `<rect x="${-50 + (i % 4) * 27}" y="${64 + Math.floor(i / 4) * 28}" width="18" height="18" rx="5" fill="${oneOf(bright, i)}"/>`,
        ),
      1,
      -9,
    ),
  );
}

/**
 * body colours the guitar's soundbox alone; neck, head and bridge keep their wood tones.
 */
export function guitar({ body = '#d98a45', wall = '#8fb9c9' } = {}): Drawing {
  // The floor is moved to 410 and the height to 500 because a portrait is taller than the room's
  // defaults. Neck and head are drawn before the body, which covers the joint, and the strings
  // come last so that they cross the sound hole and end on the bridge. Pegs alternate sides: i = 3
  // sits at x = 25 and y = -310 + 16 = -294. The whole guitar leans by 5, while the legs of its
  // stand, painted earlier, stay as they are.
  return portrait(
    room(wall, 410, 500),
    pot(66, 446, 2.2, 0),
    `<path d="M290 470l60-150M330 470l14-130" stroke="#7a4a2c" stroke-width="7" stroke-linecap="round"/>`,
    shadow(216, 470, 96, 9),
    at(
      214,
      356,
      `<path d="M-11-120h22v-150h-22z" fill="#6b3f24"/>
        <path d="M-16-268l-4-52h40l-4 52z" fill="#4a2c1a"/>
        ${times(
          6,
          (i) => `<circle cx="${i % 2 ? 25 : -25}" cy="${-310 + Math.floor(i / 2) * 16}" r="5"
              fill="#d6d0c0"/>`,
        )}${times(9, (i) => `<path d="M-11 ${-130 - i * 15}h22" stroke="#d6d0c0" stroke-width="2"/>`)}
        <path d="M0-122q62-4 62 46q0 26-16 40q34 24 34 66q0 76-80 76t-80-76q0-42 34-66q-16-14-16-40q0-50 62-46z" fill="${body}"/>
        <path d="M0-116q54-4 54 42q0 26-18 40q36 22 36 64q0 68-72 68t-72-68q0-42 36-64q-18-14-18-40q0-46 54-42z" fill="#fff" opacity=".14"/>
        <circle cy="-18" r="27" fill="#2f1b10"/>
        <circle cy="-18" r="32" fill="none" stroke="#f3d9a6" stroke-width="4" stroke-dasharray="5 3"/>
        <rect x="-32" y="46" width="64" height="11" rx="4" fill="#4a2c1a"/>
        <path d="M-7-300v352M-4-300v352M0-300v352M4-300v352M7-300v352" stroke="#fbf4e8" stroke-width="1"/>`,
      1,
      5,
    ),
    `<path d="M40 60h70v86H40z" fill="#fbf4e8"/><path d="M48 68h54v70H48z" fill="#e87a9a"/>
      <circle cx="75" cy="100" r="15" fill="#fbf4e8"/><circle cx="75" cy="100" r="5" fill="#e2483d"/>`,
  );
}

/**
 * seed changes the widths, the shifts and the colours of the books; their number and their heights
 * stay the same.
 */
export function books({ seed = 0, wall = '#e8c1b4' } = {}): Drawing {
  // The table top lies at y = 322, and the stack is built up from there, so a change of the
  // table's height has to be carried into the books.
  return square(
    `<rect width="400" height="400" fill="${wall}"/><path d="M400 0v330L150 0z" fill="#fff" opacity=".16"/>
      <rect y="322" width="400" height="78" fill="#b98450"/><rect y="322" width="400" height="8" fill="#d9b07a"/>`,
    times(7, (i) => {
      // A book is 190 wide plus a share of 60 taken from chance; a value of 0.5 makes it 220.
      const wide = 190 + 60 * chance(i, seed);
      // Half the width is subtracted to centre the book on 152, then a second draw pushes it to
      // the right. The other number, seed + 3, keeps the push apart from the width. With 0.5 in
      // both draws, x is 152 - 110 + 13 = 55.
      const x = 152 - wide / 2 + 26 * chance(i, seed + 3);
      // Steps of 3 through eight colours do not meet the same one again within seven books,
      // provided that oneOf wraps round: from seed 0 the entries are 0, 3, 6, 1, 4, 7 and 2.
      const color = oneOf(['#2f6fa8', '#e2483d', '#f7c531', '#2f7f86', '#8d5aa8', '#e8833a', '#fbf4e8', '#7fae6a'], i * 3 + seed);
      // The lowest book runs from 290 to 322 and rests on the table; each further one lies 33
      // higher, which leaves a gap of 1 between spines. The bands sit 24 in from either end. The
      // title line is wide - 100 long, so a width has to stay above 100; the smallest, 190, leaves
      // it 90.
      return `<rect x="${x}" y="${290 - i * 33}" width="${wide}" height="32" rx="4" fill="${color}"/>
        <path d="M${x + 24} ${290 - i * 33}v32M${x + wide - 24} ${290 - i * 33}v32" stroke="#2b2033" stroke-width="4" opacity=".25"/>
        <path d="M${x + 46} ${306 - i * 33}h${wide - 100}" stroke="#fff" stroke-width="5" opacity=".6" stroke-linecap="round"/>`;
    }),
    at(
      150,
      92,
      `<path d="M-44-12a44 44 0 0 0 88 0zM44-10q24-4 20 14t-28 12" fill="#fbf4e8"/>
        <path d="M44-6q18-2 14 10t-20 10" stroke="#fbf4e8" stroke-width="7" fill="none"/>
        <path d="M-14-26q-8-9 0-18t0-18
          M10-26q-8-9 0-18t0-18" stroke="#fff" stroke-width="4" fill="none" opacity=".8" stroke-linecap="round"/>`,
    ),
    pot(334, 330, 2.3, 2, '#2f7f86'),
  );
}

/**
 * Sets a pair of shoes on their box. color goes to both, while the box is always orange.
 */
export function sneakers({ color = '#e2483d', wall = '#a9bfd8' } = {}): Drawing {
  // The markup is built once and placed twice, so any change shows on both shoes. Toe, collar,
  // sole and laces are laid over the coloured shape and depend on this order.
  const shoe = `<path d="M-104 40q-8-58 6-92q22 14 56 2q10 34 60 50q66 10 74 30q4 18-8 22H-96q-8-2-8-12z" fill="${color}"/>
    <path d="M-98-52q22 14 56 2l6 18q-32 14-64 2z" fill="#fbf4e8"/><path d="M-108 42h208q6 22-14 24H-92q-16 0-16-24z" fill="#fff"/>
    <path d="M-106 56h204" stroke="#cfd6d6" stroke-width="3"/><path d="M44 12q44 8 50 28H40q-10-16 4-28z" fill="#fff"/>
    <path d="M-32-26l30-12M-20-12l30-12M-6 0l28-12" stroke="#fff" stroke-width="6" stroke-linecap="round"/>
    <path d="M-92 32q40-2 62-44l10 12q-20 34-62 40z" fill="#fbf4e8"/>`;
  // The lid must come before the shoes: the lower shoe's sole reaches 66 below its origin, so at a
  // scale of 1.15 it ends at 218 + 75.9 = 293.9, a little below the lid's upper edge at 286. The
  // other shoe is smaller and tilted by -24.
  return square(
    `<rect width="400" height="400" fill="${wall}"/><path d="M400 0v400H180z" fill="#fff" opacity=".14"/>
      <rect y="300" width="400" height="100" fill="#fbf4e8"/>`,
    `<path d="M60 302h280v74H60z" fill="#e8833a"/><path d="M52 286h296v24H52z" fill="#f2a65a"/>
      <path d="M176 330h48" stroke="#fbf4e8" stroke-width="9" stroke-linecap="round"/>`,
    at(206, 218, shoe, 1.15),
    at(190, 120, shoe, 0.9, -24),
  );
}

/**
 * color paints the body of the fridge; the notes and magnets on it, the bowl and the cat keep
 * their own colours.
 */
export function fridge({ color = '#7fc0b8', wall = '#f0e6d2' } = {}): Drawing {
  // The fridge's top edge at y = 70 is also the origin of the fruit bowl, so the bowl stands on
  // it, and a taller fridge needs both changed. The line at 196 parts the two doors: one handle
  // ends above it at 172, the other starts below it at 222. The pale strip down the left side is a
  // highlight and has to follow the body.
  return portrait(
    `<rect width="400" height="500" fill="${wall}"/>`,
    tiles(0, 0, 400, 210, ['#e8833a', '#f2b27a']),
    `<rect y="420" width="400" height="80" fill="#b5533a"/>
      ${times(8, (i) => `<path d="M${i * 60} 420l-20 80" stroke="#9a4430" stroke-width="3"/>`)}`,
    shadow(206, 462, 118, 9),
    `<path d="M116 446v16M284 446v16" stroke="#2a2f33" stroke-width="12"/>
      <rect x="98" y="70" width="206" height="384" rx="30" fill="${color}"/>
      <rect x="98" y="70" width="34" height="384" rx="17" fill="#fff" opacity=".2"/>
      <path d="M98 196h206" stroke="#2b2033" stroke-width="5" opacity=".25"/>
      <path d="M274 122v50M274 222v70" stroke="#eef3f2" stroke-width="11" stroke-linecap="round"/>`,
    `<path d="M150 238h54v62h-54z" fill="#fbf4e8" transform="rotate(-5 176 268)"/>
      <path d="M158 256h38M158 268h30M158 280h36" stroke="#5f8fb5" stroke-width="3.5"/><circle cx="176" cy="238" r="6" fill="#e2483d"/>
      <path d="M196 330q14-26 28 0q14 20-14 34q-28-14-14-34z" fill="#f7c531"/><path d="M150 350l12-14 12 14-12 14z" fill="#2f6fc0"/>`,
    at(
      200,
      70,
      `<path d="M-44 0l8-26h72l8 26z" fill="#c98f4e"/><circle cx="-20" cy="-32" r="15" fill="#e8833a"/>
        <circle cx="8" cy="-35" r="15" fill="#e2412f"/><path d="M14-30q30-2 34-26q-22-4-34 26z" fill="#f7cf45"/>`,
    ),
    cat(346, 468, 1.6, '#fbf4e8'),
  );
}

/**
 * wall sets the background and label the paper disc in the middle of the record; the sleeves
 * behind have a fixed palette.
 */
export function records({ wall = '#5f8270', label = '#e2483d' } = {}): Drawing {
  // Sleeves step 26 to the right and fan out from -6 to 6 degrees. rotate stands after translate,
  // so each turns about its own upper left corner. The last one lies on top, so it alone gets a
  // picture. The record's ellipses share a centre at 180, 290 and nearly the same ratio, about 2.7
  // to 1, which makes them read as circles seen at a slant. The arm comes after them because its
  // end, at 244, 308, rests on the disc.
  return square(
    `<rect width="400" height="400" fill="${wall}"/><rect y="250" width="400" height="150" fill="#9a6a3c"/>
      <rect y="250" width="400" height="8" fill="#c4925c"/>`,
    times(
      5,
      (i) =>
        `<g transform="translate(${40 + i * 26} 60) rotate(${-6 + i * 3})">
          <rect width="150" height="150" fill="${oneOf(['#f2a65a', '#e87a9a', '#fbf4e8', '#2f6fa8', '#f7c531'], i)}"/>
          ${i === 4 ? `<circle cx="75" cy="75" r="44" fill="#e2483d"/><path d="M31 110q44-50 88 0v40H31z" fill="#2f7f86"/>` : ''}</g>`,
    ),
    `<rect x="66" y="250" width="268" height="106" rx="10" fill="#e3bd7c"/>
      <rect x="66" y="336" width="268" height="20" rx="8" fill="#b98450"/><ellipse cx="180" cy="290" rx="98" ry="36" fill="#23272c"/>
      <ellipse cx="180" cy="290" rx="74" ry="27" fill="none" stroke="#4b5157" stroke-width="2"/>
      <ellipse cx="180" cy="290" rx="52" ry="19" fill="none" stroke="#4b5157" stroke-width="2"/>
      <ellipse cx="180" cy="290" rx="30" ry="11" fill="${label}"/><circle cx="180" cy="290" r="3" fill="#fff"/>`,
    `<path d="M306 268v26l-62 14" stroke="#eef3f2" stroke-width="7" fill="none" stroke-linejoin="round"/>
      <circle cx="306" cy="268" r="11" fill="#aab3b6"/><circle cx="306" cy="332" r="8" fill="#2a2f33"/>`,
    pot(362, 252, 1.8, 0),
  );
}

/**
 * color fills the inner shape of the board, which leaves a white rim around it; the red band stays
 * red.
 */
export function surfboard({ color = '#f7c531', wall = '#8fc9d2' } = {}): Drawing {
  // The board is drawn from its middle at y = 250, with the tip at -214 and the tail at 206, so it
  // covers 36 to 456 before the tilt of 5 degrees. The shadow at 466 is painted first and stays
  // level. Bag and sandals come last and stand in front, each on its own origin near the floor.
  // The planks are nine lines, 50 apart, from 0 to 400.
  return portrait(
    `<rect width="400" height="500" fill="${wall}"/>
      ${times(9, (i) => `<path d="M${i * 50} 0v420" stroke="#fff" stroke-width="3" opacity=".4"/>`)}<rect y="420" width="400"
        height="80" fill="#f0d7a6"/>`,
    awning(0, 0, 400, '#fbf4e8', 20),
    shadow(206, 466, 90, 9),
    at(
      206,
      250,
      `<path d="M0-214q62 90 54 230q-6 130-36 190h-36q-30-60-36-190q-8-140 54-230z" fill="#fbf4e8"/>
        <path d="M0-200q50 90 44 216q-4 50-10 88h-68q-6-38-10-88q-6-126 44-216z" fill="${color}"/>
        <path d="M-52 20q52-40 104 0v30q-52-40-104 0z" fill="#e2483d"/><path d="M0-210V206" stroke="#7a4a2c" stroke-width="3"/>`,
      1,
      5,
    ),
    at(
      88,
      470,
      `<path d="M-30 0v-46q0-10 10-10h40q10 0 10 10V0z" fill="#2f6fc0"/>
        <path d="M-16-56q16-26 32 0" stroke="#2f6fc0" stroke-width="7" fill="none"/>`,
    ),
    at(324, 476, `<path d="M-16 4q0-30 13-30t11 30zM10 4q0-30 13-30t11 30z" fill="#e8833a" transform="translate(-9 0)"/>`),
  );
}

/**
 * body colours the band round the camera's middle; the metal, lens and strap are fixed.
 */
export function camera({ wall = '#e9a08a', body = '#7a4a2c' } = {}): Drawing {
  // The strap precedes the case, so its ends at 92, 164 and 318, 166 disappear behind the top
  // edge. The lens is a pile of circles about 212, 246, with radii 70, 54, 36 and 18, painted from
  // large to small because each covers the middle of the one before. The three layers of the photo
  // repeat the same rotate(-14) about one origin; if just one of them changed, the picture would
  // slip out of its border.
  return square(
    `<rect width="400" height="400" fill="${wall}"/><path d="M400 0v400H160z" fill="#fff" opacity=".14"/>
      <rect y="306" width="400" height="94" fill="#fbf4e8"/>`,
    at(
      86,
      336,
      `<path d="M-44-74h80v94h-80z" fill="#fff" transform="rotate(-14)"/>
        <path d="M-37-67h66v64h-66z" fill="#5f8fb5" transform="rotate(-14)"/>
        <path d="M-37-20q30-24 66 0v17h-66z" fill="#f0d7a6" transform="rotate(-14)"/>`,
    ),
    shadow(214, 340, 130, 10),
    `<path d="M92 164Q10 90 60 30T320 40T318 166" fill="none" stroke="#5f3820" stroke-width="10"/>
      <rect x="84" y="164" width="250" height="172" rx="20" fill="#c3cbcd"/><path d="M160 166l14-38h76l14 38z" fill="#aab3b6"/>
      <rect x="84" y="206" width="250" height="96" fill="${body}"/><rect x="186" y="138" width="52" height="24" rx="4" fill="#20242e"/>
      <circle cx="116" cy="154" r="16" fill="#8b9699"/><rect x="282" y="148" width="34" height="16" rx="5" fill="#e2483d"/>
      <circle cx="212" cy="246" r="70" fill="#20242e"/><circle cx="212" cy="246" r="54" fill="#3b4a54"/>
      <circle cx="212" cy="246" r="36" fill="#2f6fa8"/><circle cx="212" cy="246" r="18" fill="#16324a"/>
      <circle cx="198" cy="230" r="9" fill="#fff" opacity=".75"/>`,
  );
}

/** The bicycle against the tiled wall. */
export function bicycle({ frame = '#0f766e', wall = ['#f3c98f', '#e5a76c'], shutter = '#2f7f86' } = {}): Drawing {
  // Eighteen spokes stand 20 degrees apart and go round once: i = 0 ends at 62, 0 and i = 9
  // opposite it at -62. times gives one string here, which serves as the data of a single path.
  const spokes = times(18, (i) => `M0 0L${62 * Math.cos((i * Math.PI) / 9)} ${62 * Math.sin((i * Math.PI) / 9)}`);
  // Only x varies, as both hubs lie at y = 286. Spokes go first: at 62 long, their ends vanish
  // under the rim, which is 3 thick about a radius of 61. The frame further down repeats the hubs'
  // coordinates, so a wheel cannot be moved alone.
  const wheel = (x: number) =>
    at(
      x,
      286,
      `<path d="${spokes}" stroke="#d8dcda" stroke-width="1.3"/><circle r="66" fill="none" stroke="#2a2f33" stroke-width="7"/>
        <circle r="61" fill="none" stroke="#cfd6d6" stroke-width="3"/><circle r="6.5" fill="#5b6468"/>`,
    );
  // Draws one shutter with eleven slats, 13 apart from y = 40 to 170. Each line starts 4 in and is
  // 40 long, which leaves an even margin in a width of 48.
  const slats = (x: number) =>
    `<rect x="${x}" y="26" width="48" height="164" fill="${shutter}"/>
      <path d="${times(11, (i) => `M${x + 4} ${40 + i * 13}h40`)}" stroke="#1d2f33" stroke-width="3" opacity=".25"/>`;
  // wall is a pair here, the start and end of a gradient from the upper left to the lower right
  // corner; the fill finds it by its id, so both names must change together. The shutters follow
  // the window and overlap its frame by 12 on either side. Paving slabs are 40 wide at steps of
  // 42, and the darker ground shows through as joints. The frame comes after the wheels, and the
  // crank at 282, 292 sits where its tubes meet, so those numbers belong together.
  return landscape(
    `<defs><linearGradient id="wall" x2="1" y2="1"><stop stop-color="${wall[0]}"/><stop offset="1" stop-color="${wall[1]}"/>
      </linearGradient></defs><rect width="600" height="400" fill="url(#wall)"/>`,
    `<rect x="408" y="20" width="132" height="176" rx="3" fill="#fbf3e4"/><rect x="418" y="30" width="112" height="156" fill="#35505c"/>
      <path d="M474 30v156M418 108h112" stroke="#fbf3e4" stroke-width="4"/><rect x="400" y="194" width="148" height="10" fill="#fbf3e4"/>`,
    slats(372),
    slats(528),
    tiles(-8, 268, 616, 84),
    `<rect y="262" width="600" height="7" fill="#fbf3e4"/>
      <rect y="352" width="600" height="48" fill="#a8927a"/>
      ${times(
        15,
        (i) => `<rect x="${i * 42 - 8}" y="352" width="40" height="50"
            fill="${i % 2 ? '#cbb9a4' : '#bfa98f'}"/>`,
      )}<rect y="350" width="600" height="5" fill="#8f7a63"/>
      <path d="M600 0v400H470L250 0z" fill="#fff3d0" opacity=".16"/>`,
    shadow(302, 358, 214, 9),
    wheel(190),
    wheel(414),
    `<g fill="none" stroke-linecap="round" stroke-linejoin="round">
      <path d="M122 268a70 70 0 0 1 120-30M346 262a70 70 0 0 1 118-22" stroke="#e9efe9" stroke-width="6"/>
      <path d="M190 286L282 292L250 164M190 286L256 188M282 292L386 190M256 196C300 214 350 200 382 176
        M376 150L392 206C398 236 406 262 414 286" stroke="${frame}" stroke-width="10"/>
      <path d="M376 150l-4-22M250 164l-5-24" stroke="#cfd6d6" stroke-width="7"/>
      <path d="M336 116c20-8 34 4 38 12 8 4 18 2 24-6" stroke="#2a2f33" stroke-width="7"/>
      <path d="M336 116l-14 3" stroke="#9a5a32" stroke-width="10"/></g>`,
    `<path d="M212 132c20-6 50-6 66 0 6 3 2 9-6 9-14 0-20 6-34 8-14 1-28-4-30-9-1-4 1-7 4-8z" fill="#9a5a32"/>
      <path d="M392 134h66l-10 46h-46z" fill="#d9b07a"/>
      <path d="M392 134h66M396 146h59M399 158h53M401 170h49M406 134l6 46M420 134l2 46M434 134l-2 46
        M447 134l-6 46" stroke="#a87b45" stroke-width="2.5"/>`,
    at(
      282,
      292,
      `<circle r="21" fill="none" stroke="#e6ebea" stroke-width="5"/>
        <circle r="24" fill="none" stroke="#8b9699" stroke-width="2.5" stroke-dasharray="3 3"/>
        <path d="M0 0l18 30" stroke="#c6cfd0" stroke-width="6" stroke-linecap="round"/>
        <rect x="8" y="28" width="24" height="7" rx="3" fill="#2a2f33"/><circle r="6" fill="#5b6468"/>`,
    ),
    `<path d="M190 280l90-11M190 293l90 23" stroke="#697478" stroke-width="2.5" stroke-dasharray="4 2"/>`,
  );
}

/** Smaller things, each on its table in front of a wall that flatters it. */
export function display({ thing = 'mate' as keyof typeof things, wall = '#b9cfa8' } = {}): Drawing {
  // Shadow and object share the point 200, 352, where the object's origin touches the table, and
  // everything is enlarged by 1.25. things is declared further down as a const, which works
  // because it is read when display is called; a call made while the module is still loading would
  // fail.
  return square(
    `<rect width="400" height="400" fill="${wall}"/><path d="M400 0v330L150 0z" fill="#fff" opacity=".16"/>`,
    `<rect y="300" width="400" height="100" fill="#b98450"/><rect y="300" width="400" height="8" fill="#d9b07a"/>`,
    shadow(200, 352, 150, 11),
    at(200, 352, things[thing], 1.25),
  );
}

/**
 * Each value is finished markup, built once when the module loads, centred near x = 0 and standing
 * near y = 0, with negative y upwards. The type of the thing option comes from these keys, so a
 * new entry can be asked for at once. Sine terms bend rows to match a curve: the blanket's fringe
 * starts at -34 at the ends and at -27 in the middle, where the hem sags too, and the burger's
 * seeds rise from -126 to -152 along the bun.
 */
const things = {
  mate: `<path d="M-96 0q-26-60 14-88h56q40 28 14 88q-8 12-42 12t-42-12z" fill="#7a4a2c"/><path d="M-84-92h60v14h-60z" fill="#c3cbcd"/>
    <ellipse cx="-54" cy="-92" rx="30" ry="9" fill="#6f9a3f"/>
    <path d="M-46-94L-12-168" stroke="#d6a93a" stroke-width="8" stroke-linecap="round"/>
    <path d="M-12-168l14-6" stroke="#c3cbcd" stroke-width="9" stroke-linecap="round"/>
    <path d="M30 8v-168q0-14 14-14h44q14 0 14 14V8z" fill="#2f7f86"/><path d="M42-174h48v-26q0-8-8-8H50q-8 0-8 8z" fill="#2a2f33"/>
    <path d="M30-120h72M30-40h72" stroke="#fbf4e8" stroke-width="6"/>
    <path d="M102-130q26 4 26 40t-26 40" stroke="#2a2f33" stroke-width="10" fill="none"/>`,
  binoculars: `<path d="M-90 4l14-150h48l20 110v40zM90 4l-14-150h-48l-20 110v40z" fill="#2a2f33"/>
    <path d="M-94-6h84v18h-84zM10-6h84v18H10z" fill="#4a5258"/><path d="M-80-160h56v18h-56zM24-160h56v18H24z" fill="#4a5258"/>
    <path d="M-14-110h28v40h-28z" fill="#5b6468"/>
    <path d="M-64-90l-8 70M46-90l-6 70" stroke="#fff" stroke-width="7" opacity=".2" stroke-linecap="round"/>
    <path d="M-78-120q-70 40-40 110M78-120q70 40 40 110" stroke="#9a5a32" stroke-width="7" fill="none"/>`,
  helmet: `<path d="M-104-24q-10-116 104-120q112 2 106 100q-2 30-24 40H-74q-26 0-30-20z" fill="#2a2f33"/>
    <path d="M10-100q84 2 94 44l-4 30H30q-28-30-20-74z" fill="#8fb9c9"/>
    <path d="M28-90q50 4 64 26" stroke="#fff" stroke-width="8" opacity=".6" fill="none" stroke-linecap="round"/>
    <path d="M-92-60q50-50 96-52M-100-34q50-50 108-54" stroke="#e2483d" stroke-width="9" fill="none"/>`,
  frame: `<path d="M-104 4v-250H104V4z" fill="#b9842f"/>
    <path d="M-92-8v-226H92V-8z" fill="none" stroke="#e8c263" stroke-width="9" stroke-dasharray="14 6"/>
    <path d="M-74-26v-190H74v190z" fill="#e6efee"/><path d="M-74-80L20-216h44L-74-26z" fill="#fff" opacity=".8"/>`,
  blanket: `<path d="M-94 8V-120M94 8V-120M-94-60H94" stroke="#7a4a2c" stroke-width="12" stroke-linecap="round"/>
    <path d="M-112-186q112-26 224 0v150q-112 18-224 0z" fill="#e8c1b4"/>
    ${times(
      5,
      (i) => `<path d="M-112 ${-160 + i * 30}q112-24 224 0" stroke="${oneOf(['#e87a9a', '#fbf4e8', '#8d5aa8'], i)}"
          stroke-width="11" fill="none"/>`,
    )}
    ${times(
      15,
      (i) => `<path d="M${-106 + i * 15} ${-34 + 7 * Math.sin((i / 14) * Math.PI)}v18" stroke="#e8c1b4"
          stroke-width="5" stroke-linecap="round"/>`,
    )}`,
  boxes: times(6, (i) => {
    // Three boxes below, two in the middle and one on top; upper boxes start about half a step
    // further in, so they rest across the joint of two others. All six entries exist, so the
    // fallback of 0 is not used.
    const x = [-114, -36, 42, -76, 4, -36][i] ?? 0;
    // A layer is 62 high: 46 for the box, 14 for the lid and 2 as a gap. The list runs from the
    // floor upwards and has to keep pace with the one for x.
    const y = [0, 0, 0, -62, -62, -124][i] ?? 0;
    // The lid is 80 wide on a box of 74 and so juts out by 3 on both sides. For i = 3 the box
    // fills -62 to -108 and its lid goes on to -122.
    return `<path d="M${x} ${y}v-46h74v46z" fill="#eef3f2"/><path d="M${x - 3} ${y - 46}h80v-14h-80z" fill="#fff"/>
      <path d="M${x} ${y - 44}h74" stroke="#b8c6c8" stroke-width="3"/>`;
  }),
  gamepad: `<path d="M-118 0q-14-104 42-112q40-4 76-4t76 4q56 8 42 112q-30 22-56-26H-62q-26 48-56 26z" fill="#38507a"/>
    <path d="M-74-88v42M-95-67h42" stroke="#fbf4e8" stroke-width="13" stroke-linecap="round"/><g fill="#e2483d">
    <circle cx="76" cy="-90" r="8"/></g><circle cx="56" cy="-70" r="8" fill="#f7c531"/><circle cx="96" cy="-70" r="8" fill="#2f9e6b"/>
    <circle cx="76" cy="-50" r="8" fill="#8fb9c9"/><circle cx="-30" cy="-44" r="15" fill="#23272c"/>
    <circle cx="30" cy="-44" r="15" fill="#23272c"/>`,
  burger: `<path d="M-112-84q4-92 112-92t112 92z" fill="#d99a4e"/><path d="M-86-112q14-42 70-50" stroke="#f3d9a6" stroke-width="9" fill="none" stroke-linecap="round"/>
    ${times(9, (i) => `<ellipse cx="${-64 + i * 16}" cy="${-126 - 26 * Math.sin((i / 8) * Math.PI)}" rx="5" ry="3" fill="#fff3e0"/>`)}
    <path d="M-118-84h236l-14 18-20-6-20 12-22-10-22 12-22-12-22 10-22-12-20 8-20-10-18 6z" fill="#7fae4a"/>
    <path d="M-106-62h212v24h-212z" fill="#6b3a26"/><path d="M-106-62h212l-30 22-22-18-30 24-34-24-30 18-34-18z" fill="#f7c531"/>
    <path d="M-108-40h216v18q0 24-24 24H-84q-24 0-24-24z" fill="#d99a4e"/>`,
  bottles: times(3, (i) => {
    // The list has one pair, glass and label, for each of the three bottles. The cast hides a
    // missing pair from the type checker, so a fourth bottle without colours would throw while the
    // module loads.
    const [glass, label] = [
      ['#4f8a69', '#f7c531'],
      ['#7a4a2c', '#e2483d'],
      ['#8fc9d2', '#2f6fc0'],
    ][i] as [string, string];
    // The bottles stand at -78, 0 and 78, which centres the row on the table. The second colour
    // goes to both the round mark and the cap, and the cap overlaps the neck by 2 so that no gap
    // shows.
    return at(
      i * 78 - 78,
      0,
      `<path d="M-30 6v-118q0-26 16-40v-46h28v46q16 14 16 40V6z" fill="${glass}"/><path d="M-30-92h60v54h-60z" fill="#fbf4e8"/>
        <circle cy="-65" r="15" fill="${label}"/><path d="M-16-214h32v18h-32z" fill="${label}"/>
        <path d="M-19-116v20M-19-30v20" stroke="#fff" stroke-width="6" opacity=".45" stroke-linecap="round"/>`,
    );
  }),
  medicine: `<path d="M-112 4v-112H16V4z" fill="#fff"/><path d="M-112-84H16v18h-128z" fill="#2f9e6b"/>
    <path d="M-60-50h24v44h-24zM-70-40h44v24h-44z" fill="#e2483d"/><path d="M36 4v-120q0-12 12-12h48q12 0 12 12V4z" fill="#c9813a"/>
    <path d="M30-164h84v32H30z" fill="#fbf4e8"/><path d="M36-96h72v66H36z" fill="#fbf4e8"/><path d="M48-78h48M48-62h48M48-46h30" stroke="#8fb9c9" stroke-width="6"/>`,
  vase: `<path d="M-30 6q-76-60-34-130q18-26 14-56H50q-4 30 14 56q42 70-34 130z" fill="#c9754b"/>
    <path d="M-56-180H56v12H-56z" fill="#b5533a"/>
    <path d="M-78-78q78 26 156 0M-72-100q72 24 144 0" stroke="#fbf4e8" stroke-width="6" fill="none"/>
    ${times(6, (i) => `<path d="M${-58 + i * 23} ${-58 + 7 * Math.sin((i / 5) * Math.PI)}l8 16 8-16z" fill="#2f6fa8"/>`)}
    <path d="M-8-180q-10-50-40-66M6-180q0-60 6-84M16-180q10-40 40-56" stroke="#4f8a69" stroke-width="5" fill="none"/>
    <circle cx="-50" cy="-250" r="15" fill="#f7c531"/><circle cx="12" cy="-270" r="17" fill="#e2483d"/>
    <circle cx="60" cy="-240" r="15" fill="#fbf4e8"/>`,
};
