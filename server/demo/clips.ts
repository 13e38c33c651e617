/*
 * Draws scenes as pictures, lets ffmpeg turn them into short films with sound, and stores the
 * results as media. A table pairs each scene with a tune and, for some, a second drawing that
 * moves over it; the pictures and the sound are written to a temporary directory, where ffmpeg
 * joins them. Voice notes go the same way with sound alone. Each job has a directory of its own,
 * so fixed file names cannot clash when several run at once.
 */
import { execFile } from 'node:child_process';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { ffmpegPath } from '../media/ffmpeg';
import { storeMedia } from '../media/media';
import { render } from './scenes';
import { football, rafts } from './scenes/beach';
import { bright, chance, type Drawing, oneOf, rainfall, times } from './scenes/brushes';
import { capybara, dog, gulls } from './scenes/figures';
import { lollies } from './scenes/food';
import { concert, musician, note, salon, scrapedKnee, workshop } from './scenes/life';
import { carnival, foodStall, nightMarket, rainyStreet, storefront } from './scenes/streets';
import { bicycle, camera } from './scenes/things';
import { canoe, lakeside, river } from './scenes/views';
import { play, rawSound, type Tune } from './tunes';

/**
 * Without moves, the only motion in the film is the camera's.
 */
interface Film {
  /** "flash" for the short videos, "clipes" for those that only live in a post. */
  folder: 'flash' | 'clipes';
  /**
   * A function, so that the scene is drawn when its clip is made and not when the module loads.
   */
  scene: () => Drawing;
  /** What moves over the scene, with its place as ffmpeg's expressions of the time t, in the scene's own measure. */
  moves?: [art: Drawing, x: string, y: string];
  tune: Tune;
}

/** A scene on more ground: the lower quarter of a short video lies under its text. */
const raised = ({ width, height, art }: Drawing, ground: string): Drawing => ({
  width,
  height: height * 1.3,
  art: `<rect y="${height - 2}" width="${width}" height="${height}" fill="${ground}"/>${art}`,
});

const sheet = (width: number, height: number, ...art: string[]): Drawing => ({ width, height, art: art.join('') });

/** Falls from above the picture to below it, again and again: it is two pictures high and the same in both halves. */
const falling = (art: string, speed: number): Film['moves'] => [
  sheet(600, 1000, art, `<g transform="translate(0 500)">${art}</g>`),
  '0',
  `mod(${speed}*t,500)-500`,
];

/**
 * Sixty scraps scaled to 600 by 500, the half that falling repeats. The rotation is given the
 * scrap's own place as its centre; without it the scrap would swing round the corner of the
 * picture.
 */
const confetti = times(
  60,
  (i) =>
    `<rect x="${600 * chance(i, 3)}" y="${500 * chance(i, 6)}" width="9" height="5" rx="1.5"
        transform="rotate(${i * 47} ${600 * chance(i, 3)} ${500 * chance(i, 6)})" fill="${oneOf(bright, i)}"/>`,
);

/**
 * With satisfies each entry is checked as a Film, yet the names stay known as literal keys, from
 * which Clip is made.
 */
const films = {
  boat: {
    folder: 'clipes',
    // In six seconds the canoe goes from x 90 to 366, bobbing 3 units about y 282.
    scene: () => river({ boat: -200 }),
    moves: [sheet(110, 50, `<g transform="translate(12 36)">${canoe}</g>`), '90+46*t', '282+3*sin(2*t)'],
    tune: 'waltz',
  },
  rafts: {
    folder: 'flash',
    scene: () => rafts({ tall: true }),
    moves: [sheet(110, 50, gulls(4, 24)), '360-44*t', '120+14*sin(t)'],
    tune: 'sea',
  },
  concert: { folder: 'flash', scene: () => concert({ tall: true, seed: 2 }), moves: falling(confetti, 90), tune: 'drums' },
  accordion: {
    folder: 'flash',
    // The notes rise from y 300 to -60. Their sheet is 240 high, so its lower part is still in the
    // picture at the end.
    scene: () => musician({ figure: 3 }),
    moves: [
      sheet(140, 240, note(20, 60, '#e2483d', 1.4), note(70, 130, '#fbf4e8', 1.2), note(30, 210, '#2f6fc0', 1.3)),
      '250+10*sin(3*t)',
      '300-60*t',
    ],
    tune: 'baiao',
  },
  carnival: { folder: 'flash', scene: () => carnival({ seed: 2 }), moves: falling(confetti, 120), tune: 'drums' },
  rain: { folder: 'clipes', scene: () => rainyStreet({ first: 5, umbrellas: 1 }), moves: falling(rainfall(), 700), tune: 'rain' },
  dog: {
    folder: 'flash',
    // The abs folds the sine into hops: the dog rises up to 16 above y 310 and never sinks below
    // it.
    scene: () => raised(football({}), '#e9b280'),
    moves: [sheet(120, 60, dog(40, 54)), '150+70*t', '310-abs(16*sin(5*t))'],
    tune: 'pifano',
  },
  capybara: {
    folder: 'flash',
    scene: () => raised(lakeside({ light: 'dusk' }), '#8b9451'),
    moves: [sheet(130, 60, capybara(50, 54)), '190+34*t', '318+2*sin(4*t)'],
    tune: 'lullaby',
  },
  stall: {
    folder: 'flash',
    scene: () => raised(foodStall({ name: 'ACARAJÉ', color: '#e2483d', baiana: true }), '#dcab84'),
    moves: [sheet(140, 240, note(20, 60, '#f7c531', 1.2), note(80, 150, '#fbf4e8')), '330+12*sin(2*t)', '240-50*t'],
    tune: 'baiao',
  },
  bicycle: {
    folder: 'flash',
    scene: () => raised(bicycle({}), '#bda88d'),
    moves: [sheet(110, 50, gulls(4, 24)), '420-50*t', '60+10*sin(t)'],
    tune: 'waltz',
  },
  knee: { folder: 'flash', scene: () => scrapedKnee({ board: '#e87a9a' }), tune: 'drums' },
  cameras: { folder: 'clipes', scene: () => camera({ wall: '#8fb9c9', body: '#2f7f86' }), tune: 'waltz' },
  lollies: { folder: 'clipes', scene: () => lollies({ seed: 1 }), tune: 'baiao' },
  dolls: { folder: 'clipes', scene: () => carnival({ seed: 5 }), moves: falling(confetti, 120), tune: 'drums' },
  radio: { folder: 'clipes', scene: () => workshop({ mends: 'radio', seed: 2 }), tune: 'drums' },
  salon: { folder: 'clipes', scene: () => salon({ color: '#e2483d', visitor: 3 }), tune: 'xote' },
  vases: { folder: 'clipes', scene: () => storefront({ name: 'BARRO', sells: 'vases', color: '#b5533a' }), tune: 'lullaby' },
  market: { folder: 'clipes', scene: () => nightMarket({ seed: 9, colors: ['#f7c531', '#e2483d', '#2f9e6b'] }), tune: 'xote' },
} satisfies Record<string, Film>;

export type Clip = keyof typeof films;

/**
 * The camera's path is tied to this length too, so it arrives just as the film ends.
 */
const CLIP_SECONDS = 6;
const FRAME_RATE = 20;

/** Films a scene: the camera travels from one side of it to the other. Gives the clip's key, in a post's folder unless another is named. */
export async function keepClip(clip: Clip, folder: string = films[clip].folder) {
  // Widened to Film, so that moves can be read even from entries that leave it out.
  const { folder: postFolder, scene: draw, moves, tune }: Film = films[clip];
  const scene = draw();
  // The entry's own folder decides the shape, not the argument, so a flash clip stays upright when
  // it is stored elsewhere.
  const upright = scene.height > scene.width || postFolder === 'flash';
  // A scene of 600 by 500 in the wide frame gets size 1.637 from its width (982 / 600) and becomes
  // 982 by 818, which leaves 128 pixels to travel. Both sides are even, as H.264 in yuv420p
  // requires.
  const [width, height] = upright ? [480, 854] : [854, 480];
  // A little larger than the frame, so that there is somewhere to travel to.
  const size = Math.max((height * 1.03) / scene.height, (width * 1.15) / scene.width);
  // Eased travel: 0 at the start, half the spare width after 3 seconds, all of it after 6, slow at
  // both ends.
  const across = `(iw-ow)*(0.5-0.5*cos(PI*t/${CLIP_SECONDS}))`;
  // Repeats the single picture without end and gives frame N the time N/20 seconds, so that t runs
  // on in the expressions. The format comes first, so the picture is converted once and not for
  // each frame.
  const still = (input: number, format: string) => `[${input}]format=${format},loop=-1:1:0,setpts=N/(${FRAME_RATE}*TB)`;
  // Of the spare height, 70 percent is cut off above the frame and 30 below.
  const camera = `crop=${width}:${height}:x='${across}':y='(ih-oh)*0.7'`;
  const [art, x, y] = moves ?? [];
  // Moves are written in the scene's measure, so the whole sum is multiplied by the scale. The
  // quotes keep a comma, as in mod(90*t,500), from ending the filter.
  const place = (move = '') => `'${size}*(${move})'`;

  return inFolder(async (cwd) => {
    // These files must be complete before ffmpeg starts. The scene is flattened, while the moving
    // picture keeps its transparency so that the scene shows around it.
    await Promise.all([
      render(scene, Math.round(scene.width * size))
        .flatten()
        .png({ compressionLevel: 1 })
        .toFile(join(cwd, 'scene.png')),
      art &&
        render(art, Math.round(art.width * size))
          .png({ compressionLevel: 1 })
          .toFile(join(cwd, 'moves.png')),
      writeFile(join(cwd, 'sound'), play(tune)),
    ]);
    // Inputs count from 0 in this order: scene, sound, moves. The moves come last so that the
    // sound is input 1 with or without them. Overlaying before the crop makes the moving drawing
    // pass by together with the scene, and -t ends what the endless loop would not.
    await run(cwd, [
      ...['-framerate', String(FRAME_RATE), '-i', 'scene.png', ...rawSound, '-i', 'sound'],
      ...(art ? ['-framerate', String(FRAME_RATE), '-i', 'moves.png'] : []),
      '-filter_complex',
      art
        ? `${still(0, 'yuv420p')}[scene];${still(2, 'yuva420p')}[art];[scene][art]overlay=x=${place(x)}:y=${place(y)},${camera}[film]`
        : `${still(0, 'yuv420p')},${camera}[film]`,
      ...['-map', '[film]', '-map', '1:a', '-t', String(CLIP_SECONDS)],
      ...['-c:v', 'libx264', '-preset', 'superfast', '-crf', '27', '-threads', '2', '-c:a', 'aac', '-b:a', '64k', 'film.mp4'],
    ]);
    // Read here, while the directory still exists.
    return (await storeMedia(await readFile(join(cwd, 'film.mp4')), folder)).key;
  });
}

/** Records a tune as a voice note, on the radio or elsewhere. Gives its key and its length in whole seconds. */
export const keepNote = (tune: Tune, folder = 'radio') =>
  inFolder(async (cwd) => {
    await writeFile(join(cwd, 'sound'), play(tune));
    await run(cwd, [...rawSound, '-i', 'sound', '-c:a', 'aac', '-b:a', '64k', 'note.m4a']);
    // A note whose length is unknown counts as 0 seconds.
    const { key, duration } = await storeMedia(await readFile(join(cwd, 'note.m4a')), folder);
    return { key, seconds: Math.round(duration ?? 0) };
  });

const execute = promisify(execFile);
/**
 * The options go to ffmpeg as a list without a shell, so quotes and brackets in a filter arrive as
 * written. A failing ffmpeg rejects, and nothing gets stored.
 */
const run = (cwd: string, options: string[]) => execute(ffmpegPath(), ['-v', 'error', '-nostdin', ...options], { cwd });

async function inFolder<T>(work: (cwd: string) => Promise<T>) {
  const cwd = await mkdtemp(join(tmpdir(), 'vorale-'));
  try {
    // The await matters: with a bare return, the directory would be removed while the work is
    // still going on.
    return await work(cwd);
  } finally {
    await rm(cwd, { recursive: true });
  }
}
