/*
 * Fills a folder with stickers: still SVG drawings copied from an emoji set, and GIFs animated
 * from such drawings. `film` cuts a drawing into its shapes, asks the slug's entry in `loops` for
 * the SVG of each moment, and has sharp render and join the frames. The entries wrap shapes in
 * groups whose transforms follow `wave`, `beat` and `pass`. They pick shapes by position, so they
 * depend on the order in which the source SVG lists them, and later shapes cover earlier ones.
 */
import { copyFileSync, existsSync, mkdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import sharp from 'sharp';
import { FIGURINHAS_GIF, FIGURINHAS_PRACA } from '../common/stickers';

/**
 * The file name is the code points in hex, joined by hyphens: U+1F44D gives `1f44d.svg`.
 */
const fileOf = (emoji: string) => {
  const code = Array.from(emoji, (sign) => sign.codePointAt(0)?.toString(16)).join('-');
  return fileURLToPath(import.meta.resolve(`@twemoji/svg/${code}.svg`));
};

/** Puts the open set of stickers into a folder: once, and again when this file has changed. */
export async function makeStickers(folder: string) {
  const script = fileURLToPath(import.meta.url);
  if (existsSync(folder) && statSync(folder).mtimeMs > statSync(script).mtimeMs) return;
  // Work goes on in a sibling folder with the process id in its name, so a failure halfway leaves
  // the old folder in place and two processes don't write into each other's.
  const unfinished = `${folder}.${process.pid}`;
  mkdirSync(unfinished, { recursive: true });
  for (const { slug, emoji } of FIGURINHAS_PRACA) copyFileSync(fileOf(emoji), join(unfinished, `${slug}.svg`));
  await Promise.all(FIGURINHAS_GIF.map(async ({ slug, emoji }) => writeFileSync(join(unfinished, `${slug}.gif`), await film(slug, emoji))));
  // A folder can't be renamed onto one that still has files, so the old one goes first; `force`
  // accepts that there may be none.
  rmSync(folder, { recursive: true, force: true });
  renameSync(unfinished, folder);
}

const SIDE_PX = 160;
/**
 * 30 frames of 50 ms make a loop of 1.5 seconds.
 */
const FRAMES = 30;
const FRAME_DELAY_MS = 50;

/** Lets the parts of a drawing move in a loop. */
async function film(slug: string, emoji: string) {
  // One part for each shape: some paths hold several.
  const parts = Array.from(readFileSync(fileOf(emoji), 'utf8').matchAll(/<(?:path|circle|ellipse) [^>]+>/g), ([part]) =>
    part.replace(/zM/g, `z"/>${part.replace(/ d=.*/, '')} d="M`),
  ).flatMap((part) => part.split(/(?<=>)/));
  // `t` stops at 29/30, because a frame at 1 would repeat the first. The view box leaves 3 units
  // around the drawing for movement.
  const frames = Array.from({ length: FRAMES }, (_, i) => {
    const art = loops[slug]?.(i / FRAMES, parts);
    const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${SIDE_PX}" height="${SIDE_PX}" viewBox="-3 -3 42 42">${art}</svg>`;
    return sharp(Buffer.from(drawing)).png().toBuffer();
  });
  return sharp(await Promise.all(frames), { join: { animated: true } })
    .gif({ loop: 0, delay: Array(FRAMES).fill(FRAME_DELAY_MS), colours: 16, dither: 0, effort: 7 })
    .toBuffer();
}

/** The parts under a transform. The drawings are 36 wide and high. */
const move = (transform: string, ...parts: (string | undefined)[]) => `<g transform="${transform}">${parts.join('')}</g>`;
const turn = (degrees: number, x = 18, y = 18) => `rotate(${degrees} ${x} ${y})`;
const shift = (x: number, y: number) => `translate(${x} ${y})`;
/**
 * Scales around (x, y), which stays put. With height 1.05 around y = 36, the top moves from 0 to
 * -1.8 and the foot stays at 36.
 */
const grow = (width: number, height = width, x = 18, y = 18) => `translate(${x} ${y}) scale(${width} ${height}) translate(${-x} ${-y})`;
/** Leans to the side, standing on the ground. */
const lean = (degrees: number) => `translate(0 36) skewX(${degrees}) translate(0 -36)`;

/** Swings once, or several times, between -1 and 1 in each loop. */
const wave = (t: number, times = 1, from = 0) => Math.sin(2 * Math.PI * (times * t + from));
/** A short rise to 1 around a moment. */
const beat = (t: number, moment: number, length = 0.07) => Math.exp(-(((t - moment) / length) ** 2));
/** From 0 to 1 between two moments, slow at both ends. */
const pass = (t: number, from: number, to: number) => 0.5 - 0.5 * Math.cos(Math.PI * Math.min(1, Math.max(0, (t - from) / (to - from))));

/** How each drawing moves: `t` goes from 0 to 1 and begins anew. */
const loops: Record<string, (t: number, parts: string[]) => string> = {
  joinha: (t, parts) => move(`${turn(-10 * wave(t), 10, 36)} ${grow(1, 1 + 0.05 * wave(t, 2), 18, 36)}`, ...parts),

  coracao: (t, parts) => move(grow(0.94 + 0.14 * beat(t, 0.25) + 0.1 * beat(t, 0.5)), ...parts),

  // Whole numbers of swings bring each part back to its starting pose when the loop closes.
  fogo: (t, [outer, inner]) =>
    move(`${lean(5 * wave(t))} ${grow(1, 1 + 0.05 * wave(t, 2), 18, 36)}`, outer) +
    move(`${lean(-7 * wave(t, 1, 0.1))} ${grow(1, 1 + 0.12 * wave(t, 3), 18, 36)}`, inner),

  festa(t, parts) {
    // The first three parts stay together; the others fly. Four of those have their centres listed
    // here, the rest give theirs in `cx` and `cy`.
    const confetti = parts.slice(3).map((part, i) => {
      const [x = 0, y = 0] =
        [
          [18, 8],
          [30, 28],
          [29, 17],
          [5, 9],
        ][i] ?? Array.from(part.matchAll(/c[xy]="([\d.]+)/g), ([, at]) => Number(at));
      const flight = (t + i * 0.37) % 1;
      // Falls from 0.65 to -0.1, so a piece starts near the mouth and ends slightly past its own
      // place. Its size is 0 at both ends of the flight, which hides the jump back.
      const left = 0.75 * (1 - flight) ** 2 - 0.1; // of the way from the mouth of the horn
      return move(`${shift((20 - x) * left, (15 - y) * left)} ${grow(Math.sin(Math.PI * flight) ** 0.5, undefined, x, y)}`, part);
    });
    return move(turn(3 * wave(t, 2), 1, 35), ...parts.slice(0, 3)) + confetti.join('');
  },

  risada: (t, parts) =>
    move(
      `${turn(9 * wave(t))} ${shift(0, -1.5 * Math.abs(wave(t, 2)))}`,
      ...parts.slice(0, -1),
      move(grow(1 + 0.06 * wave(t, 2), undefined, 18, 20), parts.at(-1)),
    ),

  chorando(t, parts) {
    // Three drops per eye, a third of a fall apart, go from y = 17 to 34 twice in each loop.
    const drops = [10, 26].flatMap((x) =>
      [0, 1, 2].map((i) => `<ellipse cx="${x}" cy="${17 + 17 * ((t * 2 + i / 3) % 1)}" rx="1.1" ry="2" fill="#BDDDF4"/>`),
    );
    // The pool is taken out of the shaking group and drawn last, over the drops. It must be found:
    // with -1 the two slices would draw nearly all parts twice.
    const pool = parts.findIndex((part) => part.includes('cy="34"'));
    return (
      move(shift(0.5 * wave(t, 6), 0), ...parts.slice(0, pool), ...parts.slice(pool + 1), ...drops) +
      move(grow(1 + 0.05 * wave(t, 2), undefined, 18, 34), parts[pool])
    );
  },

  coracao_olhos(t, [face, mouth, eyes]) {
    const size = 0.95 + 0.2 * beat(t, 0.25) + 0.14 * beat(t, 0.5);
    // Both eyes are one part, so it is drawn twice, each time clipped to one half and scaled
    // around that eye's own centre, x = 9 or 27.
    const half = (x: number) => `<clipPath id="half${x}"><rect x="${x}" width="18" height="18"/></clipPath>`;
    const eye = (x: number) => move(grow(size, undefined, x + 9, 8), `<g clip-path="url(#half${x})">${eyes}</g>`);
    return move(turn(4 * wave(t)), face, move(grow(1 + 0.06 * wave(t), undefined, 18, 21), mouth), half(0), half(18), eye(0), eye(18));
  },

  foguete(t, [wings, flame, glow, ...hull]) {
    // Goes from 0 to 48, jumps to -48 and returns to 0. The view is 42 wide, so the jump happens
    // out of sight.
    const away = 48 * pass(t, 0.55, 0.8) - (t > 0.8 ? 96 : 0) + 48 * pass(t, 0.8, 1); // out at one corner, in at the other
    const fire = move(grow(1 + 0.16 * wave(t, 8), undefined, 14, 22), flame, glow);
    return move(`${shift(away, -away)} ${shift(0.5 * wave(t, 7), 0.5 * wave(t, 5))}`, wings, fire, ...hull);
  },

  // Each line's size is one `pass` minus another: it grows from 0 to 1, holds, and shrinks to 0 by
  // the end, ready for the next loop.
  cem: (t, [digits, below, above]) =>
    move(
      turn(3 * wave(t)),
      move(grow(0.92 + 0.14 * beat(t, 0.3, 0.1), undefined, 18, 10), digits),
      move(grow(pass(t, 0.3, 0.5) - pass(t, 0.93, 1), undefined, 1, 28), above),
      move(grow(pass(t, 0.42, 0.62) - pass(t, 0.93, 1), undefined, 10, 34), below),
    ),

  // The hands meet at t = 0 and 0.5. The sparks show only while `apart` is below 1, shrinking from
  // 1.05 towards 0.85.
  palmas(t, [back, sparks, front]) {
    const apart = 2.2 * Math.abs(wave(t));
    return move(shift(-apart, apart), back) + (apart < 1 ? move(grow(1.05 - apart / 5), sparks) : '') + move(shift(apart, -apart), front);
  },

  pensando: (t, [face, mouth, left, right, hand, brows]) =>
    move(
      turn(4 * wave(t)),
      face,
      mouth,
      move(shift(1.2 * wave(t), -0.8), left, right),
      move(shift(0, -1.2 * wave(t, 2) ** 2), brows),
      move(turn(6 * wave(t, 2), 10, 34), hand),
    ),

  oculos(t, [face, glasses, smile]) {
    const shine = `<path d="M-12 24 -4 6h4L-8 24zM-5 24 3 6h2L-3 24z" fill="#fff" opacity=".55"/>`;
    const lenses = `<clipPath id="lenses">${glasses}</clipPath>`;
    // The clip sits outside the shift, so the shine slides while the lenses' outline holds still.
    // It starts left of the drawing and ends right of it, so its return isn't seen.
    const glint = `<g clip-path="url(#lenses)">${move(shift(60 * pass(t, 0.35, 0.75) - 8, 0), shine)}</g>`;
    return move(
      turn(6 * wave(t)),
      face,
      move(grow(1 + 0.08 * wave(t), 1, 18, 25), smile),
      lenses,
      move(shift(0, 0.7 * wave(t, 2)), glasses, glint),
    );
  },
};
