/*
 * Composes SVG markup for street scenes, from a rainy row of houses to a carnival and a shop
 * front. Each exported function takes one options object whose fields all have defaults, builds
 * strings from the shared brushes, figures and letters, and hands them in painting order to
 * landscape or, for the dropped umbrellas, to square. Later pieces cover earlier ones, so the
 * order of arguments decides what is hidden. Numbers such as seed, first and layout are used as
 * indexes or offsets that shift which houses, neighbours and colours appear. Nothing is kept
 * between calls.
 */
import {
  at,
  awning,
  bright,
  bulbs,
  bunting,
  chance,
  type Drawing,
  glow,
  houses,
  type Light,
  landscape,
  oneOf,
  pot,
  rainfall,
  sky,
  square,
  stones,
  tiles,
  times,
  tree,
  under,
} from './brushes';
import { bird, capybara, cat, dog, neighbour, person } from './figures';
import { sign } from './letters';

/** People under umbrellas in front of the old houses. */
export function rainyStreet({ first = 3, umbrellas = 0 } = {}): Drawing {
  // Handle and canopy are placed from the person's own x and y, so all three move together. The
  // handle runs from y - 66 up to y - 136 and is drawn first; the canopy then hides its top, with
  // the rim at y - 118. For x = 96 the handle stands at 110 and the canopy spans 60 to 160. flip
  // goes to person alone, so the umbrella keeps its side. Adding umbrellas to i shifts neighbour
  // and canopy colour by the same step.
  const sheltered = (x: number, y: number, i: number, flip = false) =>
    person(x, y, 1.15, neighbour(i + umbrellas, { pose: 'walk' }), flip) +
    `<path d="M${x + 14} ${y - 66}v-70" stroke="#4a3a33" stroke-width="3"/>
      <path d="M${x - 36} ${y - 118}q6-44 50-44t50 44q-9-9-17 0q-8-9-16.5 0q-8-9-17 0q-8-9-16.5 0q-8-9-16.5 0q-8-9-16.5 0z"
        fill="${oneOf(bright, i + umbrellas)}"/>`;
  // The ground begins at 266, two above the 268 handed to houses, and is painted after them, so no
  // gap opens between the two. The folder is 60 wide from x = 270, which centres it on the figure
  // at 300: move one and the other must follow. Rain comes last because it has to fall in front of
  // everybody.
  return landscape(
    sky('rain'),
    under(
      'rain',
      houses(268, { first, lit: 0.6, size: 1.35 }),
      `<rect y="266" width="600" height="134" fill="#76828a"/><rect y="266" width="600" height="10" fill="#a5adae"/>`,
      `<g fill="#c3d2d8" opacity=".55"><ellipse cx="130" cy="370" rx="96" ry="11"/><ellipse cx="470" cy="330" rx="84" ry="8"/>
        <ellipse cx="330" cy="388" rx="60" ry="6"/></g>`,
    ),
    sheltered(96, 352, 0),
    sheltered(474, 342, 2, true),
    person(300, 364, 1.15, { pose: 'carry', top: '#f7c531', bottom: '#38507a', skin: 3, hair: 'short' }),
    // Whoever left the umbrella at home makes do with a folder.
    `<rect x="270" y="244" width="60" height="8" rx="2" fill="#d9b07a"/>`,
    dog(372, 366, 0.8, '#d69a55'),
    rainfall(),
  );
}

/** The stop, those who wait, and now and then even the bus. */
export function busStop({ light = 'day' as Light, bus = '' as string, people = 4, seed = 0 } = {}): Drawing {
  // The shelter's posts span 70 to 336 and people stand every 56 from 112, so the default four
  // fill it at 112, 168, 224 and 280; a fifth would land on the right post. bus is both switch and
  // paint: a colour string draws the bus in that colour, after the people and the night glow, so
  // it passes in front of them. Its body runs from x = 320 to 650 and leaves the 600 wide scene on
  // the right. An odd seed hands the tree a yellow palette.
  return landscape(
    sky(light, [500, 80]),
    under(
      light,
      houses(292, { first: seed, lit: light === 'night' ? 0.6 : 0.1, size: 1.2 }),
      `<rect y="290" width="600" height="46" fill="#cdbfae"/><rect y="334" width="600" height="66" fill="#59616b"/>
        <path d="M0 372h600" stroke="#f2dca0" stroke-width="4" stroke-dasharray="34 26"/>`,
      tree(560, 300, 2.1, seed % 2 ? ['#e0a81e', '#f2bd2b', '#f7cf55'] : undefined),
      `<rect x="70" y="170" width="6" height="150" fill="#3b4a54"/><rect x="330" y="170" width="6" height="150" fill="#3b4a54"/>
        <rect x="76" y="186" width="254" height="100" fill="#bfe0e4" opacity=".55"/>
        <path d="M56 172q150-22 296 0v-9q-146-22-296 0z" fill="#0f766e"/>
        <path d="M96 286h212" stroke="#9a5a32" stroke-width="8" stroke-linecap="round"/>
        <path d="M120 290v28M286 290v28" stroke="#3b4a54" stroke-width="5"/>
        <rect x="384" y="176" width="5" height="144" fill="#3b4a54"/><rect x="368" y="150" width="38" height="46" rx="7" fill="#2f6fc0"/>
        <rect x="376" y="160" width="22" height="18" rx="3" fill="#fff"/><path d="M377 170h20" stroke="#2f6fc0" stroke-width="2"/>
        <circle cx="381" cy="182" r="2.5" fill="#fff"/><circle cx="393" cy="182" r="2.5" fill="#fff"/>`,
      times(people, (i) =>
        person(112 + i * 56, 322, 1.05, neighbour(i * 2 + seed, { pose: oneOf(['stand', 'hold', 'stand', 'wave'] as const, i) })),
      ),
    ),
    light === 'night' ? glow(204, 230, 170) : '',
    bus
      ? at(
          430,
          384,
          `<rect x="-110" y="-112" width="330" height="100" rx="12" fill="${bus}"/>
            <path d="M-98-100h38v44h-38zM-50-100h44v36h-44zM4-100h44v36h-44zM58-100h44v36h-44z" fill="#dff1f2"/>
            <path d="M-110-42h330" stroke="#fbf4e8" stroke-width="7"/><g fill="#23272c"><circle cx="-62" cy="-10" r="17"/>
            <circle cx="96" cy="-10" r="17"/></g><g fill="#aab3b6"><circle cx="-62" cy="-10" r="7"/><circle cx="96" cy="-10" r="7"/></g>
            <circle cx="-104" cy="-28" r="5" fill="#ffe39b"/>`,
        )
      : '',
    light === 'rain' ? rainfall() : '',
  );
}

/** Too much water, and the neighbours who know what to do about it. */
export function flood({ first = 5 } = {}): Drawing {
  // Order makes the depth here. Car, both people, tub and cat come before the water, whose surface
  // near y = 296 then covers what lies below it, almost opaque at .93. The paper boat comes after
  // the water and so floats on top. Tub and cat are centred on x = 250 like the person holding
  // them, and the tub precedes the cat so that the cat sits in front of its rim. Moving that
  // person means moving all three.
  return landscape(
    sky('rain'),
    under('rain', houses(304, { first, lit: 0.3, size: 1.5 })),
    at(
      452,
      300,
      `<path d="M-70-6q2-26 24-28l16-24h54l22 26q22 4 22 26z" fill="#c9503f"/>
        <path d="M-24-34l11-18h18v18zM12-52h16l16 18h-32z" fill="#cfe3e6"/>`,
    ),
    person(250, 356, 1.35, { pose: 'hold', top: '#2f7f86', bottom: '#e8c79a', wears: 'shorts', skin: 3 }),
    `<path d="M226 268h48l-6 20h-36z" fill="#d9b07a"/>`,
    cat(250, 270, 0.62, '#e8953f'),
    person(150, 346, 1.25, { pose: 'wave', top: '#f7c531', bottom: '#38507a', wears: 'shorts', skin: 1, hair: 'bun' }),
    `<path d="M0 296q25-7 50 0t50 0t50 0t50 0t50 0t50 0t50 0t50 0t50 0t50 0t50 0t50 0V400H0z" fill="#8c8266" opacity=".93"/>
      <path d="M0 330q30-6 60 0t60 0M220 352q30-6 60 0t60 0M420 334q30-6 60 0t60 0
        M60 378q30-6 60 0t60 0" fill="none" stroke="#d9d0b4" stroke-width="3" opacity=".6"/>`,
    // A paper boat for whoever is small enough to like it.
    at(360, 352, `<path d="M-24-10h48l-10 14h-28z" fill="#fbf4e8"/><path d="M-14-10L0-32l14 22z" fill="#e6ddcb"/>`),
    rainfall(),
  );
}

/** A wall that somebody is painting. */
export function mural({
  theme = 'capivaras' as 'capivaras' | 'peixes' | 'flores' | 'passaros',
  ground = '#f2a65a',
  done = false,
} = {}): Drawing {
  // Each theme is a function and the closing [theme]() calls just the chosen one, so the other
  // pictures are not built. They draw in scene coordinates, for a painted field from 24 to 576
  // across and 44 to 284 down. A new theme needs a key here and its name in the type of the
  // option.
  const motif = {
    capivaras: () =>
      `<circle cx="300" cy="150" r="74" fill="#f7d27a"/><path d="M24 250q70-34 140 0t140 0t140 0t132 0v34H24z" fill="#2f7f86"/>` +
      capybara(170, 256, 1.5) +
      capybara(330, 262, 2) +
      capybara(472, 254, 1.1, true) +
      bird(338, 164, 1.5),
    peixes: () =>
      times(9, (i) => {
        // Three fish to a row, 180 apart, with odd rows pushed 50 to the right so that the columns
        // do not line up. For i = 4 both column and row are 1, which gives 90 + 180 + 50 = 320.
        const x = 90 + (i % 3) * 180 + (Math.floor(i / 3) % 2) * 50;
        // The rows come out at 84, 160 and 236, which leaves room above the field's lower edge at
        // 284.
        const y = 84 + Math.floor(i / 3) * 76;
        // The fish is drawn round its own origin, so the turn of 10 or -12 tilts it in place. The
        // 1 merely fills the argument before the turn.
        return at(
          x,
          y,
          `<path d="M-40 0q30-34 66 0q-36 34-66 0zM22 0l24-18v36z" fill="${oneOf(bright, i * 2)}"/>
            <path d="M-12-13q9 13 0 26M2-15q9 15 0 30" stroke="#fbf4e8" stroke-width="3" fill="none"/>
            <circle cx="-25" cy="-3" r="3.5" fill="#fbf4e8"/>`,
          1,
          i % 2 ? -12 : 10,
        );
      }),
    flores: () =>
      times(7, (i) => {
        // Seven stems, 74 apart, run from x = 78 to 522 and stay inside the field with their
        // petals.
        const x = 78 + i * 74;
        // Heads alternate between 116 and 162. Petals reach 42 from the centre, so the lower heads
        // end at 204, just above the leaf tip at 210.
        const y = 116 + 46 * (i % 2);
        // The six petals are one ellipse moved 22 off the centre and turned in steps of 60
        // degrees. translate has to stand before rotate, or the petals would swing round the
        // scene's corner instead of the flower. Their colour goes by i and not by n, so one flower
        // has one colour. The round middle comes last to hide where the petals meet.
        return `<path d="M${x} 284V${y}" stroke="#35704f" stroke-width="7"/>
          <path d="M${x} 240q26-4 34-30q-30 2-34 30z" fill="#4f8a69"/>
          ${times(
            6,
            (n) => `<ellipse transform="translate(${x} ${y}) rotate(${n * 60})" cy="-22" rx="12" ry="20"
                fill="${oneOf(['#e2483d', '#f7c531', '#e87a9a', '#fbf4e8'], i)}"/>`,
          )}<circle cx="${x}" cy="${y}" r="11" fill="#7a3b2a"/>`;
      }),
    // The eight heights follow the sag and rise of the curved line, one for each bird, so a new
    // curve needs new heights. With eight birds the fallback of 112 is not reached; a ninth bird
    // would use it.
    passaros: () =>
      `<path d="M24 96q140 50 280 10t272 20" stroke="#5b4636" stroke-width="7" fill="none"/>` +
      times(8, (i) => bird(70 + i * 64, [112, 122, 124, 116, 106, 104, 110, 120][i] ?? 112, 2.3, oneOf(bright, i))) +
      times(10, (i) => `<path d="M${40 + i * 56} 284q-6-44 20-70q12 40-20 70z" fill="${i % 2 ? '#4f8a69' : '#35704f'}"/>`),
  }[theme]();
  // The nested svg has a viewBox equal to its own position and size, so the motif's coordinates
  // keep their meaning, while anything that sticks out is clipped at the edge of the field.
  // Without it, wide motifs would spill over the white border. While the wall is unfinished, the
  // painter's y of 268 matches a rung of the ladder, and the roller is drawn after the painter so
  // that it lies in front.
  return landscape(
    sky('day', [520, 30]),
    `<rect x="14" y="34" width="572" height="262" fill="#fbf4e8"/><rect x="24" y="44" width="552" height="240" fill="${ground}"/>`,
    `<svg x="24" y="44" width="552" height="240" viewBox="24 44 552 240">${motif}</svg>`,
    `<rect y="296" width="600" height="104" fill="#c8b49a"/><path d="M0 300h600" stroke="#a8927a" stroke-width="6"/>`,
    done
      ? person(250, 372, 1.2, { pose: 'cheer', top: '#2f7f86', skin: 3, hair: 'afro' }) +
          person(330, 376, 1.05, { pose: 'dance', top: '#e2483d', skin: 2, hair: 'long', wears: 'skirt' }) +
          dog(410, 376, 0.9)
      : `<path d="M92 370L128 120M148 370L132 120M100 316h46M106 268h38M112 220h30
          M118 172h22" stroke="#9a6a3c" stroke-width="6" stroke-linecap="round"/>` +
          person(124, 268, 1.25, { pose: 'dance', top: '#fbf4e8', bottom: '#2f6fa8', skin: 3, hair: 'bun' }) +
          `<path d="M141 144l16-34" stroke="#5b4636" stroke-width="4"/>
            <rect x="140" y="98" width="38" height="13" rx="5" fill="#fbf4e8" transform="rotate(-12 158 104)"/>` +
          ['#e2483d', '#f7c531', '#2f7f86']
            .map((color, i) =>
              at(
                220 + i * 44,
                372,
                `<path d="M-15-28h30l-3 30h-24z" fill="#aab3b6"/><ellipse cy="-28" rx="15" ry="5" fill="${color}"/>
                  <path d="M8-26v13" stroke="${color}" stroke-width="5" stroke-linecap="round"/>`,
              ),
            )
            .join(''),
  );
}

/** The square in front of the church, with its pigeons and its popcorn. */
export function churchSquare({ light = 'day' as Light, trim = '#2f6fa8', festive = false } = {}): Drawing {
  // Everything is measured from the left edge x of a tower 54 wide, so the cross stands on the
  // middle at x + 27. The roof overhangs by 4 on either side. The trim lines come last and cover
  // the edges of the wall.
  const tower = (x: number) =>
    `<rect x="${x}" y="86" width="54" height="194" fill="#fbf4e8"/><path d="M${x - 4} 88h62l-12-20q-19-34-38 0z" fill="${trim}"/>
      <path d="M${x + 27} 50v-22m-6 7h12" stroke="#d6a93a" stroke-width="3"/>
      <path d="M${x + 17} 136v-16a10 10 0 0 1 20 0v16z" fill="#41586b"/>
      <path d="M${x} 150h54M${x} 88v192M${x + 54} 88v192" stroke="${trim}" stroke-width="5"/>`;
  // The church is symmetrical about x = 300: its front spans 224 to 376, and the towers at 172 and
  // 374 overlap it by 2 on either side, which closes the joints. The paving lines spread from 180
  // to 420 at the top to -30 to 578 at the bottom, which gives the square its depth. Dusk gets the
  // glow and the bulbs as night does, but the houses are lit more brightly at night alone.
  return landscape(
    sky(light, [548, 66]),
    under(
      light,
      houses(280, { first: 4, lit: light === 'night' ? 0.6 : 0.1 }),
      `<path d="M224 280V140q20-6 26-22q22-44 50-44t50 44q6 16 26 22v140z" fill="#fbf4e8"/>
        <path d="M224 140q20-6 26-22q22-44 50-44t50 44q6 16 26 22" fill="none" stroke="${trim}" stroke-width="6"/>`,
      tower(172),
      tower(374),
      `<circle cx="300" cy="134" r="15" fill="#41586b" stroke="${trim}" stroke-width="4"/>
        <path d="M278 280v-62a22 22 0 0 1 44 0v62z" fill="#7a4a2c" stroke="${trim}" stroke-width="5"/>
        <path d="M300 198v82" stroke="#5b3620" stroke-width="2.5"/>`,
      `<rect y="278" width="600" height="122" fill="#dcc6a4"/><path d="M256 280h88l14 12H242zM242 292h116l14 12H228z" fill="#f0e6d2"/>`,
      times(9, (i) => `<path d="M${i * 76 - 30} 400L${180 + i * 30} 304" stroke="#c9b08a" stroke-width="2"/>`),
      tree(60, 316, 2),
      tree(552, 322, 2.2),
      festive ? bunting(58, 30) + bunting(96, 34) : '',
      at(
        462,
        368,
        `<path d="M-34-56h68v40h-68z" fill="#e2483d"/><path d="M-30-100h60v44h-60z" fill="#fff" opacity=".7"/>
          <path d="M-28-58q4-18 14-10q6-14 16-4q12-10 26 14z" fill="#ffe9ab"/><path d="M-40-100q40-26 80 0z" fill="#f7c531"/>
          <circle cx="-18" cy="-8" r="12" fill="none" stroke="#2a2f33" stroke-width="4"/>
          <circle cx="18" cy="-8" r="12" fill="none" stroke="#2a2f33" stroke-width="4"/>`,
      ),
      person(398, 372, 1, { pose: 'wave', top: '#fbf4e8', hair: 'hat', skin: 3 }),
      person(170, 366, 1, { pose: 'walk', top: '#e87a9a', hair: 'long', wears: 'skirt', bottom: '#f7c531', skin: 2 }),
      person(206, 370, 0.66, { pose: 'run', top: '#2f6fc0', hair: 'short', wears: 'shorts', skin: 2 }),
      [270, 292, 320, 250].map((x, i) => bird(x, 352 + (i % 3) * 14, 0.8, '#8b97a3')).join(''),
    ),
    light === 'night' || light === 'dusk' ? glow(300, 240, 60) + bulbs(120, 30) : '',
  );
}

/** The street in carnival: puppets as tall as houses above the crowd. */
export function carnival({ seed = 0, light = 'day' as Light } = {}): Drawing {
  // Coordinates are relative to the figure's x and to y = 300, with negative values upwards: the
  // head is centred at -136 with a half height of 54, so its crown lies at 300 - 190 = 110. The
  // hat is markup in these same coordinates and comes right after the hair, so it must be drawn
  // for a head of this size. Arms take the cloth's colour and hands the skin tone.
  const puppet = (x: number, tone: string, cloth: string, hair: string, hat: string) =>
    at(
      x,
      300,
      `<path d="M-52 40q-6-120 20-132h64q26 12 20 132z" fill="${cloth}"/>
        <path d="M-44-70q-40 20-42 66M44-70q40 20 42 66" stroke="${cloth}" stroke-width="20" stroke-linecap="round" fill="none"/>
        <circle cx="-86" cy="2" r="12" fill="${tone}"/><circle cx="86" cy="2" r="12" fill="${tone}"/>
        <ellipse cy="-136" rx="48" ry="54" fill="${tone}"/><path d="M-50-140q-4-56 50-56t50 56q-20-30-50-30t-50 30z" fill="${hair}"/>${hat}
        <g fill="#2a1c17"><circle cx="-17" cy="-142" r="5"/><circle cx="17" cy="-142" r="5"/></g><g fill="#e2483d" opacity=".45">
        <circle cx="-29" cy="-122" r="9"/><circle cx="29" cy="-122" r="9"/></g>
        <path d="M-20-118q20 24 40 0z" fill="#fff" stroke="#8e3b2f" stroke-width="3"/>
        <path d="M-6-130q6 6 12 0" stroke="#6e2c22" stroke-width="3" fill="none"/>`,
    );
  // Four panels share the tip at 0, -24 and are 16 wide each, starting at -32, -16, 0 and 16, so
  // together they close the canopy from -32 to 32. The handle goes first, so the panels cover its
  // upper end.
  const umbrella = (x: number, y: number, turn: number) =>
    at(
      x,
      y,
      `<path d="M0 0v42" stroke="#5b4636" stroke-width="3"/>
        ${[0, 1, 2, 3]
          .map(
            (n) => `<path d="M0-24L${-32 + n * 16} 2q8 5 16 0z"
                fill="${oneOf(['#e2483d', '#f7c531', '#2f9e6b', '#2f6fc0'], n)}"/>`,
          )
          .join('')}`,
      1,
      turn,
    );
  // Houses stop at 170 and start again at 430, which leaves the middle open for the puppets. The
  // crowd makes two rows of 13: i = 12 stands at 8 + 588 = 596 in the back row, i = 13 begins the
  // front row at 30, shifted by 22 and lower down. Drawn after the puppets, the crowd hides their
  // hems. Each scrap of confetti uses the same chance calls for its place and its centre of
  // rotation, so their numbers must be changed in both spots.
  return landscape(
    sky(light, [300, 150]),
    under(
      light,
      houses(330, { to: 170, first: seed, size: 1.7 }),
      houses(330, { from: 430, first: seed + 4, size: 1.7 }),
      `<rect y="328" width="600" height="72" fill="#c9b294"/>`,
      bunting(40, 24),
      puppet(
        196,
        oneOf(['#d9a06f', '#8a5a3a'], seed),
        oneOf(['#2f6fc0', '#8d5aa8', '#2f7f86', '#e8833a'], seed),
        '#3a241a',
        '<path d="M-62-170h124l-14-12h-96zM-36-182q0-34 36-34t36 34z" fill="#f7c531"/>',
      ),
      puppet(
        396,
        oneOf(['#8a5a3a', '#f0c29b'], seed),
        oneOf(['#e2483d', '#2f9e6b', '#e87a9a', '#2f6fa8'], seed),
        '#e8833a',
        `<circle cx="-34" cy="-182" r="12" fill="#e87a9a"/><circle cx="-14" cy="-192" r="13" fill="#fbf4e8"/>
          <circle cx="10" cy="-192" r="13" fill="#f7c531"/><circle cx="32" cy="-183" r="12" fill="#e87a9a"/>`,
      ),
      umbrella(70, 240, -14),
      umbrella(298, 232, 8),
      umbrella(520, 246, 16),
      times(26, (i) =>
        person(
          8 + (i % 13) * 49 + (i > 12 ? 22 : 0),
          (i > 12 ? 420 : 392) + 8 * chance(i, seed),
          1.02,
          neighbour(i + seed, { pose: oneOf(['cheer', 'dance', 'wave'] as const, i), back: i % 3 === 0, wears: 'shorts' }),
        ),
      ),
      times(
        70,
        (i) =>
          `<rect x="${600 * chance(i, 8)}" y="${330 * chance(i, 9)}" width="6" height="3.5" rx="1"
              transform="rotate(${i * 47} ${600 * chance(i, 8)} ${330 * chance(i, 9)})" fill="${oneOf(bright, i)}"/>`,
      ),
    ),
  );
}

/** Stalls under bulbs, after sunset. */
export function nightMarket({ colors = ['#e2483d', '#2f7f86', '#e8833a'], seed = 0 } = {}): Drawing {
  // Each entry draws one article at position i, 15 apart and resting on y = 0. The stall picks a
  // function from this list and passes it to times uncalled, so an entry has to work from the
  // position alone.
  const goods = [
    (i: number) => `<circle cx="${i * 15}" cy="-6" r="8" fill="${oneOf(['#f0a22e', '#e2483d', '#8fbf4a'], i + seed)}"/>`,
    (i: number) => `<path d="M${i * 15 - 7} 0v-16h4v-6h6v6h4v16z" fill="${oneOf(['#c98f4e', '#7a3b2a', '#e3bd7c'], i)}"/>`,
    (i: number) => `<path d="M${i * 15 - 8}-2q8-22 16 0z" fill="${oneOf(['#e87a9a', '#5f8fb5', '#f7c531'], i)}"/>`,
  ];
  // map hands over the left edge x and the stall's index i. The counter is 160 wide and drawn
  // after the seller, so it hides the lower body. Nine goods start at x + 18 and the last is
  // placed at x + 138, still on the counter. The awning starts 6 before the counter and is 172
  // wide, so it overhangs by 6 on both sides.
  const stall = (x: number, i: number) =>
    `<path d="M${x + 8} 170v150M${x + 152} 170v150" stroke="#5b4636" stroke-width="6"/>
      <rect x="${x + 10}" y="206" width="140" height="64" fill="#3a2c46"/>
      ${person(x + 78, 312, 1.05, neighbour(i * 3 + seed, { pose: oneOf(['hold', 'wave', 'stand'] as const, i) }))}
      <rect x="${x}" y="262" width="160" height="58" fill="${oneOf(['#d9b07a', '#c98f4e'], i)}"/>
      <rect x="${x}" y="258" width="160" height="8" fill="#fbf4e8"/>
      ${at(x + 18, 258, times(9, oneOf(goods, i + seed)))}${awning(x - 6, 162, 172, oneOf(colors, i))}`;
  // Houses and ground go under 'night' but stalls and shoppers under 'dusk', so the two groups get
  // different light. The wide glows lie behind the stalls and the small ones in front. Their
  // centres at 110, 300 and 490 are the stalls' left edges plus 80, half a counter, so a moved
  // stall needs both of its glows moved.
  return landscape(
    sky('night', [90, 74]),
    under('night', houses(250, { first: seed, lit: 0.7 }), `<rect y="248" width="600" height="152" fill="#8a6f6a"/>`),
    [110, 300, 490].map((x) => glow(x, 300, 150)).join(''),
    under('dusk', [30, 220, 410].map(stall).join('')),
    [110, 300, 490].map((x) => glow(x, 222, 66, '#fff0bd')).join(''),
    under(
      'dusk',
      person(142, 388, 1.15, neighbour(seed + 5, { pose: 'walk', back: true })),
      person(338, 392, 1.15, neighbour(seed + 2, { pose: 'hold', back: true })),
      person(374, 394, 0.8, neighbour(seed + 9, { pose: 'cheer', back: true })),
      dog(500, 388, 0.9, '#d69a55', true),
    ),
    bulbs(96, 22),
  );
}

/** A shop on the corner; what it sells is in the window. */
export function storefront({
  name = 'PÃO',
  sells = 'bread' as 'bread' | 'books' | 'flowers' | 'cakes' | 'pies' | 'wool' | 'vases' | 'records',
  color = '#e2483d',
  wall = '#f2d7a0',
  light = 'day' as Light,
} = {}): Drawing {
  // The lookup by sells yields a function that draws one article at position i, standing on y = 0;
  // nothing is drawn yet. The width of a step differs from kind to kind, so the number that fits
  // is kept separately in count.
  const item = {
    bread: (i: number) =>
      `<ellipse cx="${i * 25}" cy="-8" rx="13" ry="7.5" fill="${oneOf(['#d99a4e', '#c98f4e', '#e3b265'], i)}"/>
        <path d="M${i * 25 - 6}-11l4 5M${i * 25}-12l4 5" stroke="#f3d9a6" stroke-width="2"/>`,
    // Tops vary but feet do not: y and height use the same 6 * (i % 3), which gives books 34, 40
    // and 46 high that all end at 0. Change one term and the books leave the shelf.
    books: (i: number) =>
      `<rect x="${i * 13 - 12}" y="${-34 - 6 * (i % 3)}" width="11" height="${34 + 6 * (i % 3)}" fill="${oneOf(bright, i)}"/>`,
    // The pot follows the stem because it has to hide the stem's foot.
    flowers: (i: number) =>
      `<path d="M${i * 25}-6v-22" stroke="#35704f" stroke-width="3"/>
        <circle cx="${i * 25}" cy="-32" r="9" fill="${oneOf(['#e2483d', '#f7c531', '#e87a9a', '#fbf4e8'], i)}"/>
        <path d="M${i * 25 - 8}-12h16l-3 12h-10z" fill="#c9754b"/>`,
    // The icing is as wide as the cake, 30, and ends in three drips of 10; the cherry sits above
    // the middle, at 1 past the step.
    cakes: (i: number) =>
      `<path d="M${i * 38 - 14} 0h30v-18h-30z" fill="${oneOf(['#e87a9a', '#7a4a2c', '#fbf4e8'], i)}"/>
        <path d="M${i * 38 - 14}-18h30v7q-5 6-10 0q-5 6-10 0q-5 6-10 0z" fill="#fff3e0"/>
        <circle cx="${i * 38 + 1}" cy="-21" r="4" fill="#e2483d"/>`,
    pies: (i: number) => `<path d="M${i * 25 - 12}-2l12-20 12 20z" fill="#e3b265"/><path d="M${i * 25 - 4}-7l4-8 4 8z" fill="#8a4f26"/>`,
    wool: (i: number) =>
      `<circle cx="${i * 25}" cy="-12" r="12" fill="${oneOf(bright, i)}"/>
        <path d="M${i * 25 - 9}-16q9-7 18 0M${i * 25 - 10}-9q10-7 20 0
          M${i * 25 - 4}-2q-2-10 6-20" stroke="#fff" stroke-width="1.5" opacity=".6" fill="none"/>`,
    vases: (i: number) =>
      `<path d="M${i * 25 - 6} 0q-8-14 0-22l-2-8h16l-2 8q8 8 0 22z" fill="${oneOf(['#c9754b', '#5f8fb5', '#f2d7a0', '#b5533a'], i)}"/>
        <path d="M${i * 25 - 8}-12h16" stroke="#fbf4e8" stroke-width="2.5"/>`,
    records: (i: number) =>
      `<circle cx="${i * 42 + 2}" cy="-18" r="17" fill="#23272c"/><circle cx="${i * 42 + 2}" cy="-18" r="6" fill="${oneOf(bright, i)}"/>`,
  }[sells];
  // These numbers keep a row on a shelf that ends at x = 256. Four records reach 80 + 128 + 17 =
  // 225, while a fifth would reach 267. The keys have to match those of item and the names allowed
  // for sells.
  const count = { bread: 7, books: 13, flowers: 7, cakes: 5, pies: 7, wool: 7, vases: 7, records: 4 }[sells];
  // Goods start at 80, which is 16 in from the board's left end, and stand on the board's upper
  // edge at y.
  const shelf = (y: number) => `<rect x="64" y="${y}" width="192" height="5" fill="#9a6a3c"/>${at(80, y, times(count, item))}`;
  // The window, its shelves and their goods are drawn outside under, so the shop's light is not
  // applied to them; the backing turns warm at night instead. The pale slanted stripe follows the
  // shelves because it is a reflection on the glass in front of the goods. Plant and dog go
  // through under again so that they match the street. The sign's centre, 236, is the middle of
  // the board that runs from 40 to 432.
  return landscape(
    under(
      light,
      `<rect width="600" height="400" fill="${wall}"/><path d="M600 0v300L380 0z" fill="#fff3d0" opacity=".22"/>`,
      tiles(0, 262, 600, 84),
      `<rect y="344" width="600" height="56" fill="#bfa98f"/>
        <path d="M0 347h600" stroke="#8f7a63" stroke-width="6"/>
        ${times(11, (i) => `<path d="M${i * 60} 350l-16 50" stroke="#a8927a" stroke-width="2.5"/>`)}`,
      `<rect x="316" y="136" width="100" height="212" fill="#fbf4e8"/><rect x="325" y="145" width="82" height="203" fill="${color}"/>
        <rect x="337" y="158" width="58" height="84" fill="#cfe3e6"/><circle cx="396" cy="262" r="5" fill="#f7c531"/>`,
      `<rect x="40" y="44" width="392" height="50" rx="6" fill="${color}"/>
        <rect x="46" y="50" width="380" height="38" rx="4" fill="none" stroke="#fbf4e8" stroke-width="2"/>`,
      sign(236, 69, name, 22, '#fbf4e8', 2.6),
      awning(40, 96, 392, color, 30),
      person(508, 366, 1.7, { pose: 'wave', top: '#fbf4e8', bottom: color, wears: 'skirt', skin: 2, hair: 'bun' }),
    ),
    `<rect x="52" y="136" width="216" height="160" fill="#fbf4e8"/>
      <rect x="62" y="146" width="196" height="140" fill="${light === 'night' ? '#b97f3f' : '#35505c'}"/>`,
    shelf(212),
    shelf(281),
    `<path d="M62 286L150 146h34L96 286z" fill="#fff" opacity=".12"/>`,
    under(light, pot(290, 362, 1.1, 1), dog(206, 372, 1.15, '#d69a55', true)),
    light === 'night' ? glow(160, 250, 190) : '',
  );
}

/** Somebody cooks on the pavement, and the street smells of it. */
export function foodStall({ name = 'TAPIOCA', color = '#2f7f86', light = 'dusk' as Light, baiana = false, seed = 0 } = {}): Drawing {
  // The cook comes before the counter, which covers everything from 254 down, and the name is then
  // lettered on the counter's front. The two necklaces in the first branch are placed by hand for
  // a cook at x = 300 and do not follow a change of position. Pan and bottles use y = 254, the top
  // of the counter. Bulbs hang in every light but 'day'.
  return landscape(
    sky(light, [90, 90]),
    under(
      light,
      houses(280, { first: seed + 6, lit: 0.3, size: 1.2 }),
      stones(276, 124),
      `<path d="M160 128v210M440 128v210" stroke="#5b4636" stroke-width="7"/>
        <rect x="168" y="170" width="264" height="80" fill="#fbf4e8" opacity=".35"/>`,
      baiana
        ? person(300, 346, 1.75, { pose: 'hold', top: '#fbf4e8', bottom: '#fbf4e8', wears: 'skirt', hair: 'turban', skin: 4 }) +
            `<path d="M282 218q18 12 36 0" stroke="#e2483d" stroke-width="5" fill="none"/>
              <path d="M280 222q20 20 40 0" stroke="#f7c531" stroke-width="4" fill="none"/>`
        : person(300, 346, 1.75, { pose: 'hold', top: color, skin: 3, hair: 'cap' }),
      `<rect x="140" y="262" width="320" height="92" fill="#e9cf9f"/><rect x="132" y="254" width="336" height="12" rx="3" fill="#fbf4e8"/>`,
      sign(300, 306, name, 26, color, 3),
      at(
        226,
        254,
        `<path d="M-34-12h68l-8 12h-52z" fill="#3a3f45"/><ellipse cy="-12" rx="34" ry="7" fill="#565d64"/>
          <ellipse cy="-13" rx="25" ry="5" fill="#fff6e2"/>
          <path d="M-14-24q-8-10 0-20t0-20M4-24q-8-10 0-20t0-20
            M20-26q-8-10 0-18" stroke="#fff" stroke-width="3.5" fill="none" opacity=".75" stroke-linecap="round"/>`,
      ),
      at(
        376,
        254,
        times(
          4,
          (i) =>
            `<path d="M${i * 19 - 16} 0v-24h12v24z" fill="${oneOf(['#e2483d', '#f7c531', '#7fae6a', '#8a5a2c'], i)}"/>
              <path d="M${i * 19 - 13}-24h6v-5h-6z" fill="#fbf4e8"/>`,
        ),
      ),
      awning(118, 104, 364, color, 36),
      person(78, 378, 1.3, neighbour(seed + 1, { pose: 'stand' })),
      person(520, 380, 1.3, neighbour(seed + 3, { pose: 'hold' })),
      cat(470, 386, 0.8, '#3a3a42'),
    ),
    light === 'day' ? '' : bulbs(66, 18),
  );
}

/** Colourful umbrellas dropped on the stones after the dance. */
export function umbrellas({ layout = 0, colors = ['#f7c531', '#2f9e6b', '#2f6fc0', '#e2483d'] } = {}): Drawing {
  // Draws an umbrella seen from above as eight panels round its centre; r sets the size and turn
  // the rotation.
  const open = (x: number, y: number, r: number, turn: number) => {
    // Gives the tip of rib i as an "x y" pair for a path, 45 degrees for each step. Rib 8 falls
    // back on rib 0, up to rounding, and so closes the circle.
    const rib = (i: number) => `${r * Math.cos((i * Math.PI) / 4)} ${r * Math.sin((i * Math.PI) / 4)}`;
    // The point between two ribs lies at 0.93 of the radius. A straight edge would pass at about
    // 0.924, so the rim bows out very slightly: for r = 100 it reaches 93 instead of 92.4.
    const half = (i: number) => `${r * 0.93 * Math.cos(((i + 0.5) * Math.PI) / 4)} ${r * 0.93 * Math.sin(((i + 0.5) * Math.PI) / 4)}`;
    // The shadow stays outside at, so turn does not rotate its offset and all shadows fall to the
    // lower right. For r = 100 it is shifted by 15 and 22. The second path darkens one half of
    // each panel to show the fold, and the small hub covers the point where the panels meet.
    return `<circle cx="${x + r * 0.15}" cy="${y + r * 0.22}" r="${r * 0.98}" fill="#4a2f33" opacity=".25"/>${at(
      x,
      y,
      `${times(
        8,
        (i) => `<path d="M0 0L${rib(i)}L${half(i)}L${rib(i + 1)}z" fill="${oneOf(colors, i)}"/>
          <path d="M0 0L${half(i)}L${rib(i + 1)}z" fill="#2b2033" opacity=".07"/>`,
      )}<circle r="${r / 18}" fill="#fbf4e8"/>`,
      1,
      turn,
    )}`;
  };
  // Each row is x, y, radius and turn on a square of 400. Within a layout no two umbrellas
  // overlap; the tightest pair, at 200, 204 and 48, 60, has centres about 209 apart against radii
  // that add up to 202. as const keeps the rows as tuples of four, which the destructuring further
  // down needs.
  const layouts = [
    [
      [142, 150, 104, 12],
      [326, 66, 54, 22],
      [318, 262, 92, -10],
      [86, 338, 66, 5],
    ],
    [
      [200, 204, 140, 8],
      [48, 60, 62, 0],
      [356, 372, 66, 18],
      [366, 48, 44, 4],
    ],
    [
      [96, 96, 78, 0],
      [300, 110, 84, 14],
      [110, 300, 88, 20],
      [312, 314, 72, 6],
    ],
  ] as const;
  // Confetti lies between stones and umbrellas, so the umbrellas cover part of it. As each scrap
  // turns about its own corner, the chance calls for position and rotation have to stay the same.
  return square(
    stones(0, 400),
    times(
      60,
      (i) =>
        `<rect x="${400 * chance(i, 3)}" y="${400 * chance(i, 6)}" width="6" height="3.5" rx="1"
            transform="rotate(${i * 47} ${400 * chance(i, 3)} ${400 * chance(i, 6)})" fill="${oneOf(bright, i)}"/>`,
    ),
    oneOf(layouts, layout)
      .map(([x, y, r, turn]) => open(x, y, r, turn))
      .join(''),
  );
}
