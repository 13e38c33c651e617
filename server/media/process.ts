import { execFile } from 'node:child_process';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import sharp from 'sharp';
import { Refusal } from '../core/errors';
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

interface Limits {
  /** Of a longer recording only the beginning is kept. */
  maxSeconds?: number;
}

/** A file's first bytes say what it is. Its name and its stated type are only what the sender claims. */
const readers: [signature: RegExp, read: (file: Uint8Array, limits: Limits) => ProcessedFile | Promise<ProcessedFile>][] = [
  [/^(\xff\xd8\xff|\x89PNG|GIF8|RIFF....WEBP)/s, readPhoto],
  [/^.E\xdf\xa3/s, (file, limits) => readRecording(file, 'matroska', limits)],
  [/^....ftyp(?!heic|heix|mif1|avif)/s, (file, limits) => readRecording(file, 'mov', limits)], // some photos begin almost like a film
  [/^OggS/, (file, limits) => readRecording(file, 'ogg', limits)],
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
  file: Uint8Array,
  kinds = Object.keys(KIND_NAMES) as MediaKind[],
  limits: Limits = {},
): Promise<ProcessedFile> {
  const start = Buffer.from(file.subarray(0, 16)).toString('latin1');
  const processed = await readers.find(([signature]) => signature.test(start))?.[1](file, limits);
  if (processed && kinds.includes(processed.kind)) return processed;
  throw new Refusal(415, `Não dá para usar este arquivo aqui. Envie ${either.format(kinds.map((kind) => KIND_NAMES[kind]))}.`);
}

const damaged = () => new Refusal(415, 'Este arquivo está incompleto ou danificado. Escolha outro ou envie de novo.');

const MAX_SIDE_PX = 2560;
const MAX_PIXELS = 200_000_000; // no phone takes more, but a few bytes can claim enough to fill the memory

/** A photo is re-encoded: upright, in a sensible size, and without its metadata (location, camera). */
async function readPhoto(file: Uint8Array): Promise<ProcessedFile> {
  const header = await sharp(file, { limitInputPixels: false })
    .metadata()
    .catch(() => null);
  if (!header) throw damaged();
  const { width, height, pages = 1, hasAlpha } = header;
  if (width * height * pages > MAX_PIXELS) {
    throw new Refusal(413, `Esta foto é grande demais: ${width} × ${height} pixels. Diminua e envie de novo.`);
  }
  const animated = pages > 1;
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
async function readRecording(file: Uint8Array, format: string, { maxSeconds }: Limits): Promise<ProcessedFile> {
  const folder = await mkdtemp(join(tmpdir(), 'vorale-'));
  const [sent, packed, still] = [join(folder, 'sent'), join(folder, 'packed'), join(folder, 'still.jpg')];
  try {
    await writeFile(sent, file);
    const { picture, pixelFormat = '', sound = '', duration: sentSeconds } = await probe(sent, format);
    const webm = /^(vp8|vp9|av1|opus|vorbis)$/.test(picture ?? sound);
    // A copy of H.264 is cut in decoding order, which leaves frames from beyond the cut.
    const isCut = !!maxSeconds && (sentSeconds ?? Infinity) > maxSeconds + 0.5;
    // Phones play H.264 only in 8-bit 4:2:0, and in even sizes.
    const pictureStays = webm || (picture === 'h264' && /^yuvj?420p$/.test(pixelFormat) && !isCut);
    const transcode = ['-c:v', 'libx264', '-preset', 'veryfast', '-pix_fmt', 'yuv420p', '-vf', 'crop=trunc(iw/2)*2:trunc(ih/2)*2'];
    const soundStays = (webm ? /^(opus|vorbis)$/ : /^(aac|mp3)$/).test(sound);
    await ffmpeg(
      ...['-f', format, '-i', sent, '-map', '0:v:0?', '-map', '0:a:0?', '-map_metadata', '-1'],
      ...(pictureStays ? ['-c:v', 'copy'] : transcode),
      ...['-c:a', soundStays ? 'copy' : webm ? 'libopus' : 'aac'],
      ...(webm ? ['-f', 'webm'] : ['-f', 'mp4', '-movflags', '+faststart']),
      ...(maxSeconds ? ['-t', String(maxSeconds)] : []),
      packed,
      // A first frame is often black: the most usual one of the first second stands for the video.
      ...(picture ? ['-map', '0:v:0', '-vf', 'thumbnail=30', '-frames:v', '1', '-q:v', '2', still] : []),
    );
    const content = await readFile(packed);
    const { duration } = await probe(packed, webm ? 'matroska' : 'mov');
    if (!picture) {
      const kept = webm ? { mime: 'audio/webm', ending: 'webm' } : { mime: 'audio/mp4', ending: 'm4a' };
      return { kind: 'sound', ...kept, content, width: null, height: null, duration };
    }
    const { width, height } = await sharp(still).metadata();
    const poster = await sharp(still).resize({ width: 1080, withoutEnlargement: true }).webp().toBuffer();
    const ending = webm ? 'webm' : 'mp4';
    return { kind: 'video', mime: `video/${ending}`, ending, content, poster, width, height, duration };
  } finally {
    await rm(folder, { recursive: true });
  }
}

/** What a recording is made of, and its length in seconds where it states one. */
async function probe(path: string, format: string) {
  const report = await ffmpeg('-v', 'info', '-f', format, '-i', path, '-t', '0', '-c', 'copy', '-f', 'null', '-');
  const [, hours, minutes, seconds] = /^ +Duration: (\d+):(\d+):([\d.]+)/m.exec(report) ?? [];
  return {
    picture: /^ +Stream .*Video: (\w+)/m.exec(report)?.[1],
    pixelFormat: /^ +Stream .*Video: [^,]*, (\w+)/m.exec(report)?.[1],
    sound: /^ +Stream .*Audio: (\w+)/m.exec(report)?.[1],
    duration: seconds ? Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds) : null,
  };
}

const run = promisify(execFile);

async function ffmpeg(...options: string[]) {
  try {
    const { stderr } = await run(ffmpegPath(), ['-hide_banner', '-nostdin', '-nostats', '-v', 'error', ...options], { timeout: 300_000 });
    return stderr;
  } catch (error) {
    // An exit code means that the file is bad; anything else is a fault of this machine.
    throw typeof (error as { code: unknown }).code === 'number' ? damaged() : error;
  }
}

function readDocument(file: Uint8Array): ProcessedFile {
  return { kind: 'document', mime: 'application/pdf', ending: 'pdf', content: file, width: null, height: null, duration: null };
}
