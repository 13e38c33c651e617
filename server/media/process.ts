import { execFile } from 'node:child_process';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { path as ffmpegPath } from '@ffmpeg-installer/ffmpeg';
import sharp from 'sharp';
import { Refusal } from '../core/fields';

export type MediaKind = 'photo' | 'video' | 'sound' | 'document';

/** What a file turned out to be, made ready to be kept. */
export interface ProcessedFile {
  kind: MediaKind;
  mime: string;
  ending: string;
  content: Uint8Array;
  width: number | null;
  height: number | null;
  /** Seconds, for what plays. */
  duration: number | null;
  /** A video's still picture. */
  poster?: Uint8Array;
}

/** How a file begins tells who reads it. Its name and its stated type are only what the sender says. */
const readers: [begins: RegExp, read: (file: Uint8Array) => ProcessedFile | Promise<ProcessedFile>][] = [
  [/^(\xff\xd8\xff|\x89PNG|GIF8|RIFF....WEBP)/s, readPhoto],
  [/^.E\xdf\xa3/s, (file) => readRecording(file, 'matroska')],
  [/^....ftyp(?!heic|heix|mif1|avif)/s, (file) => readRecording(file, 'mov')], // some photos begin almost like a film
  [/^OggS/, (file) => readRecording(file, 'ogg')],
  [/^%PDF-/, readDocument],
];

const asked: Record<MediaKind, string> = {
  photo: 'uma foto (JPEG, PNG ou WebP)',
  video: 'um vídeo (MP4, WebM ou MOV)',
  sound: 'uma gravação de voz',
  document: 'um documento em PDF',
};
const either = new Intl.ListFormat('pt-BR', { type: 'disjunction' });

/** Finds out what a file is and makes it ready to be kept, or refuses it with a text that says what to send instead. */
export async function processUpload(file: Uint8Array, kinds = Object.keys(asked) as MediaKind[]): Promise<ProcessedFile> {
  const start = Buffer.from(file.subarray(0, 16)).toString('latin1');
  const judged = await readers.find(([begins]) => begins.test(start))?.[1](file);
  if (judged && kinds.includes(judged.kind)) return judged;
  throw new Refusal(415, `Não dá para usar este arquivo aqui. Envie ${either.format(kinds.map((kind) => asked[kind]))}.`);
}

const damaged = () => new Refusal(415, 'Este arquivo está incompleto ou danificado. Escolha outro ou envie de novo.');

const LARGEST_SIDE = 2560;
const MOST_PIXELS = 200_000_000; // no phone takes more, but a few bytes can claim enough to fill the memory

/** A photo is drawn anew: upright, in a sensible size, and without the place and the camera that its file tells of. */
async function readPhoto(file: Uint8Array): Promise<ProcessedFile> {
  const header = await sharp(file, { limitInputPixels: false })
    .metadata()
    .catch(() => null);
  if (!header) throw damaged();
  const { width, height, pages = 1, hasAlpha } = header;
  if (width * height * pages > MOST_PIXELS) {
    throw new Refusal(413, `Esta foto é grande demais: ${width} × ${height} pixels. Diminua e envie de novo.`);
  }
  const moves = pages > 1;
  const photo = sharp(file, { animated: moves, limitInputPixels: MOST_PIXELS, failOn: 'error' })
    .autoOrient()
    .resize({ width: LARGEST_SIDE, height: LARGEST_SIDE, fit: 'inside', withoutEnlargement: true });
  const webp = moves || hasAlpha;
  const drawn = await (webp ? photo.webp({ quality: 85 }) : photo.jpeg({ quality: 85 }))
    .toBuffer({ resolveWithObject: true })
    .catch(() => null);
  if (!drawn) throw damaged();
  return {
    kind: 'photo',
    mime: webp ? 'image/webp' : 'image/jpeg',
    ending: webp ? 'webp' : 'jpg',
    content: drawn.data,
    width: drawn.info.width,
    height: drawn.info.pageHeight ?? drawn.info.height,
    duration: null,
  };
}

/**
 * A recording is packed anew: what a browser records states no length and cannot be wound, and a phone notes where it
 * was. The pictures and the sound in it stay as they are, unless other people's browsers could not play them.
 */
async function readRecording(file: Uint8Array, format: string): Promise<ProcessedFile> {
  const desk = await mkdtemp(join(tmpdir(), 'vorale-'));
  const [sent, packed, still] = [join(desk, 'sent'), join(desk, 'packed'), join(desk, 'still.jpg')];
  try {
    await writeFile(sent, file);
    const { picture, sound = '' } = await examine(sent, format);
    const webm = /^(vp8|vp9|av1|opus|vorbis)$/.test(picture ?? sound);
    // Phones play H.264 in even sizes only.
    const drawAnew = ['-c:v', 'libx264', '-preset', 'veryfast', '-pix_fmt', 'yuv420p', '-vf', 'crop=trunc(iw/2)*2:trunc(ih/2)*2'];
    const soundStays = (webm ? /^(opus|vorbis)$/ : /^(aac|mp3)$/).test(sound);
    await ffmpeg(
      ...['-f', format, '-i', sent, '-map', '0:v:0?', '-map', '0:a:0?', '-map_metadata', '-1'],
      ...(webm || picture === 'h264' ? ['-c:v', 'copy'] : drawAnew),
      ...['-c:a', soundStays ? 'copy' : webm ? 'libopus' : 'aac'],
      ...(webm ? ['-f', 'webm'] : ['-f', 'mp4', '-movflags', '+faststart']),
      packed,
      // A first frame is often black: the most usual one of the first second stands for the video.
      ...(picture ? ['-map', '0:v:0', '-vf', 'thumbnail=30', '-frames:v', '1', '-q:v', '2', still] : []),
    );
    const content = await readFile(packed);
    const { duration } = await examine(packed, webm ? 'matroska' : 'mov');
    if (!picture) {
      const kept = webm ? { mime: 'audio/webm', ending: 'webm' } : { mime: 'audio/mp4', ending: 'm4a' };
      return { kind: 'sound', ...kept, content, width: null, height: null, duration };
    }
    const { width, height } = await sharp(still).metadata();
    const poster = await sharp(still).resize({ width: 1080, withoutEnlargement: true }).webp().toBuffer();
    const ending = webm ? 'webm' : 'mp4';
    return { kind: 'video', mime: `video/${ending}`, ending, content, poster, width, height, duration };
  } finally {
    await rm(desk, { recursive: true });
  }
}

/** What a recording is made of, and its length in seconds where it states one. */
async function examine(path: string, format: string) {
  const told = await ffmpeg('-v', 'info', '-f', format, '-i', path, '-t', '0', '-c', 'copy', '-f', 'null', '-');
  const [, hours, minutes, seconds] = /^ +Duration: (\d+):(\d+):([\d.]+)/m.exec(told) ?? [];
  return {
    picture: /^ +Stream .*Video: (\w+)/m.exec(told)?.[1],
    sound: /^ +Stream .*Audio: (\w+)/m.exec(told)?.[1],
    duration: seconds ? Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds) : null,
  };
}

const run = promisify(execFile);

async function ffmpeg(...options: string[]) {
  try {
    const { stderr } = await run(ffmpegPath, ['-hide_banner', '-nostdin', '-nostats', '-v', 'error', ...options], { timeout: 300_000 });
    return stderr;
  } catch (error) {
    // A number is its verdict on the file; anything else is trouble of this machine.
    throw typeof (error as { code: unknown }).code === 'number' ? damaged() : error;
  }
}

function readDocument(file: Uint8Array): ProcessedFile {
  return { kind: 'document', mime: 'application/pdf', ending: 'pdf', content: file, width: null, height: null, duration: null };
}
