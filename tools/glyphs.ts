import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { Plugin } from 'esbuild';

const require = createRequire(import.meta.url);

/**
 * The icons that every card of the feed has, as letters of a small font: `<button data-glyph="eye">`. The browser paints a
 * letter along with the text around it, but sorts every `svg` into a layer anew whenever something on the page changes.
 */
const LINES = ['ellipsis', 'eye', 'thumbs-up', 'message-circle', 'repeat-2', 'bookmark', 'link'];
/** These also come filled, to lie under the lines of a pressed button. */
const FILLED = ['thumbs-up', 'bookmark'];

const STROKE = 1.9;
/** An icon is drawn on a grid of 24, a letter on a finer one. */
const FINER = 20;
const EM = 24 * FINER;

/** `@import "glyphs"` brings the font, drawn from the sprite, and a rule for each of its letters. */
export const glyphs = (sprite: string): Plugin => ({
  name: 'glyphs',
  setup({ onResolve, onLoad }) {
    onResolve({ filter: /^glyphs$/ }, ({ path }) => ({ path, namespace: 'glyphs' }));
    onLoad({ filter: /./, namespace: 'glyphs' }, async () => ({ contents: await styles(sprite), loader: 'css' }));
  },
});

async function styles(sprite: string) {
  const kit = await require('pathkit-wasm')({ wasmBinary: readFileSync(require.resolve('pathkit-wasm/bin/pathkit.wasm')) });
  const shape = (name: string) => kit.FromSVGString(pathOf(name, sprite)).transform(FINER, 0, 0, 0, -FINER, EM, 0, 0, 1);
  const pen = { width: STROKE * FINER, join: kit.StrokeJoin.ROUND, cap: kit.StrokeCap.ROUND };
  const letters = [
    ...LINES.map((name) => ({ on: `[data-glyph="${name}"]::before`, outline: shape(name).stroke(pen) })),
    ...FILLED.map((name) => ({ on: `[data-glyph="${name}"][aria-pressed="true"]::after`, outline: shape(name) })),
  ].map((letter, i) => ({ ...letter, code: (0xe000 + i).toString(16) }));
  const drawing = `<svg><font horiz-adv-x="${EM}"><font-face font-family="Glyphs" units-per-em="${EM}" ascent="${EM}" descent="0"/>
    ${letters.map(({ code, outline }) => `<glyph unicode="&#x${code};" d="${outline.toSVGString()}"/>`).join('')}</font></svg>`;
  // Without a date of its own, the font is the same in every build, and so is the build's stamp.
  const font = Buffer.from(require('svg2ttf')(drawing, { ts: 1, description: '', url: '' }).buffer);
  return [
    `@font-face { font-family: Glyphs; src: url("data:font/ttf;base64,${font.toString('base64')}"); }`,
    ...letters.map(({ on, code }) => `${on} { content: "\\${code}" / ""; }`),
  ].join('\n');
}

function pathOf(name: string, sprite: string) {
  const path = sprite.match(`id="i-${name}"[^>]*><path d="([^"]+)"/></symbol>`)?.[1];
  if (!path) throw new Error(`To become a glyph, the icon "${name}" has to be a single path.`);
  return path;
}
