import { execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { Context } from 'hono';
import sharp from 'sharp';
import { currentUser } from '../accounts/access';
import { disconnected, Refusal } from '../core/errors';
import { queue } from '../core/queue';
import { temporaryPath } from '../core/temporary';
import { ffmpegPath } from './ffmpeg';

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

interface Options {
  /** Of a longer recording only the beginning is kept. */
  maxSeconds?: number;
  /** The request that brought it: the work ends with it. */
  c?: Context;
}

/** A path, or the content itself where the server has fetched or drawn it. */
type Source = string | Uint8Array;

/** What people send is decoded and made smaller in here: `sharp` works on the four threads that also read files and check passwords. */
export const pictureQueue = queue(2);
/** Each ffmpeg takes two cores. */
const recordingQueue = queue(2);

/** Who waits for a request's work; nobody in particular for the server's own. */
const senderOf = (c: Context | undefined) => (c && currentUser(c)?.id) ?? randomUUID();

/** A file's first bytes say what it is. Its name and its stated type are only what the sender claims. */
const readers: [signature: RegExp, read: (file: Source, options: Options) => Promise<ProcessedFile>][] = [
  [/^(\xff\xd8\xff|\x89PNG|GIF8|RIFF....WEBP)/s, readPhoto],
  [/^.E\xdf\xa3/s, (file, options) => readRecording(file, 'matroska', options)],
  [/^....ftyp(?!heic|heix|mif1|avif)/s, (file, options) => readRecording(file, 'mov', options)], // some photos begin almost like a film
  [/^OggS/, (file, options) => readRecording(file, 'ogg', options)],
  [/^%PDF-/, readDocument],
];

const KIND_NAMES: Record<MediaKind, string> = {
  photo: 'uma foto (JPEG, PNG ou WebP)',
  video: 'um vídeo (MP4, WebM ou MOV)',
  sound: 'uma gravação de voz',
  document: 'um documento em PDF',
};
const either = new Intl.ListFormat('pt-BR', { type: 'disjunction' });

/** Finds out what a file is and makes it ready to be kept, or refuses it with a text that says what to send instead. */
export async function processUpload(
  file: Source,
  kinds = Object.keys(KIND_NAMES) as MediaKind[],
  options: Options = {},
): Promise<ProcessedFile> {
  const start = (await firstBytes(file)).toString('latin1');
  const processed = await readers.find(([signature]) => signature.test(start))?.[1](file, options);
  if (processed && kinds.includes(processed.kind)) return processed;
  throw new Refusal(415, `Não dá para usar este arquivo aqui. Envie ${either.format(kinds.map((kind) => KIND_NAMES[kind]))}.`);
}

async function firstBytes(file: Source) {
  if (typeof file !== 'string') return Buffer.from(file.subarray(0, 16));
  return Buffer.concat(await createReadStream(file, { end: 15 }).toArray());
}

const damaged = () => new Refusal(415, 'Este arquivo está incompleto ou danificado. Escolha outro ou envie de novo.');

const MAX_SIDE_PX = 2560;
const MAX_PIXELS = 200_000_000; // no phone takes more, but a few bytes can claim enough to fill the memory
/** In all frames together: half a megabyte can hold enough of them to keep a core busy for a minute. */
const MAX_ANIMATION_PIXELS = 20_000_000;

/** A photo is re-encoded: upright, in a sensible size, and without its metadata (location, camera). */
function readPhoto(file: Source, { c }: Options) {
  return pictureQueue(senderOf(c), () => encodePhoto(file), c?.req.raw.signal);
}

async function encodePhoto(file: Source): Promise<ProcessedFile> {
  const header = await sharp(file, { limitInputPixels: false })
    .metadata()
    .catch(() => null);
  if (!header) throw damaged();
  const { width, height, pages = 1, hasAlpha } = header;
  const animated = pages > 1;
  if (width * height > MAX_PIXELS) {
    throw new Refusal(413, `Esta foto é grande demais: ${width} × ${height} pixels. Diminua e envie de novo.`);
  }
  if (animated && width * height * pages > MAX_ANIMATION_PIXELS) {
    throw new Refusal(413, 'Esta animação é grande ou longa demais. Diminua ou corte e envie de novo.');
  }
  const photo = sharp(file, { animated, limitInputPixels: MAX_PIXELS, failOn: 'error' })
    .autoOrient()
    .resize({ width: MAX_SIDE_PX, height: MAX_SIDE_PX, fit: 'inside', withoutEnlargement: true });
  const webp = animated || hasAlpha;
  const encoded = await (webp ? photo.webp({ quality: 85 }) : photo.jpeg({ quality: 85 }))
    .toBuffer({ resolveWithObject: true })
    .catch(() => null);
  if (!encoded) throw damaged();
  return {
    kind: 'photo',
    mime: webp ? 'image/webp' : 'image/jpeg',
    ending: webp ? 'webp' : 'jpg',
    content: encoded.data,
    width: encoded.info.width,
    height: encoded.info.pageHeight ?? encoded.info.height,
    duration: null,
  };
}

/**
 * A recording is remuxed: what a browser records states no duration and cannot be seeked, and a phone's holds its
 * location. The streams are copied, unless other people's browsers could not play them.
 */
function readRecording(file: Source, format: string, { c, maxSeconds }: Options) {
  const signal = c?.req.raw.signal;
  return recordingQueue(senderOf(c), () => packRecording(file, format, maxSeconds, signal), signal);
}

async function packRecording(file: Source, format: string, maxSeconds?: number, signal?: AbortSignal): Promise<ProcessedFile> {
  const folder = temporaryPath();
  const [packed, still] = [join(folder, 'packed'), join(folder, 'still.jpg')];
  const sent = typeof file === 'string' ? file : join(folder, 'sent');
  try {
    await mkdir(folder);
    if (typeof file !== 'string') await writeFile(sent, file);
    const { picture, pixelFormat = '', sound = '', duration: sentSeconds } = await probe(sent, format);
    const webm = /^(vp8|vp9|av1|opus|vorbis)$/.test(picture ?? sound);
    // A copy of H.264 is cut in decoding order, which leaves frames from beyond the cut.
    const isCut = !!maxSeconds && (sentSeconds ?? Infinity) > maxSeconds + 0.5;
    // Phones play H.264 only in 8-bit 4:2:0, and in even sizes.
    const pictureStays = webm || (picture === 'h264' && /^yuvj?420p$/.test(pixelFormat) && !isCut);
    const transcode = ['-c:v', 'libx264', '-preset', 'veryfast', '-pix_fmt', 'yuv420p', '-vf', 'crop=trunc(iw/2)*2:trunc(ih/2)*2'];
    const soundStays = (webm ? /^(opus|vorbis)$/ : /^(aac|mp3)$/).test(sound);
    const options = [
      ...['-threads', '2', '-f', format, '-i', sent, '-threads', '2', '-map', '0:v:0?', '-map', '0:a:0?', '-map_metadata', '-1'],
      ...(pictureStays ? ['-c:v', 'copy'] : transcode),
      ...['-c:a', soundStays ? 'copy' : webm ? 'libopus' : 'aac'],
      ...(webm ? ['-f', 'webm'] : ['-f', 'mp4', '-movflags', '+faststart']),
      ...(maxSeconds ? ['-t', String(maxSeconds)] : []),
      packed,
      // A first frame is often black: the most usual one of the first second stands for the video.
      ...(picture ? ['-map', '0:v:0', '-vf', 'thumbnail=30', '-frames:v', '1', '-q:v', '2', still] : []),
    ];
    await ffmpeg(options, signal);
    const content = await readFile(packed);
    const { duration } = await probe(packed, webm ? 'matroska' : 'mov');
    if (!picture) {
      const kept = webm ? { mime: 'audio/webm', ending: 'webm' } : { mime: 'audio/mp4', ending: 'm4a' };
      return { kind: 'sound', ...kept, content, width: null, height: null, duration };
    }
    const { width, height } = await sharp(still).metadata();
    const poster = await pictureQueue(folder, () => sharp(still).resize({ width: 1080, withoutEnlargement: true }).webp().toBuffer());
    const ending = webm ? 'webm' : 'mp4';
    return { kind: 'video', mime: `video/${ending}`, ending, content, poster, width, height, duration };
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/** What a recording is made of, and its length in seconds where it states one. */
async function probe(path: string, format: string) {
  const report = await ffmpeg(['-v', 'info', '-f', format, '-i', path, '-t', '0', '-c', 'copy', '-f', 'null', '-']);
  const [, hours, minutes, seconds] = /^ +Duration: (\d+):(\d+):([\d.]+)/m.exec(report) ?? [];
  return {
    picture: /^ +Stream .*Video: (\w+)/m.exec(report)?.[1],
    pixelFormat: /^ +Stream .*Video: [^,]*, (\w+)/m.exec(report)?.[1],
    sound: /^ +Stream .*Audio: (\w+)/m.exec(report)?.[1],
    duration: seconds ? Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds) : null,
  };
}

const run = promisify(execFile);

async function ffmpeg(options: string[], signal?: AbortSignal) {
  const limits = { timeout: 300_000, killSignal: 'SIGKILL', signal } as const;
  try {
    const { stderr } = await run(ffmpegPath(), ['-hide_banner', '-nostdin', '-nostats', '-v', 'error', ...options], limits);
    return stderr;
  } catch (error) {
    if (signal?.aborted) throw disconnected();
    // An exit code means that the file is bad; anything else is a fault of this machine.
    throw typeof (error as { code: unknown }).code === 'number' ? damaged() : error;
  }
}

async function readDocument(file: Source): Promise<ProcessedFile> {
  const content = typeof file === 'string' ? await readFile(file) : file;
  return { kind: 'document', mime: 'application/pdf', ending: 'pdf', content, width: null, height: null, duration: null };
}
