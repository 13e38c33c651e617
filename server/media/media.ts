import { randomBytes } from 'node:crypto';
import { createReadStream, existsSync } from 'node:fs';
import { mkdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { ReadableStream as Pieces } from 'node:stream/web';
import { type Context, Hono } from 'hono';
import sharp from 'sharp';
import type { StickerUpload } from '../../client/publish/records';
import { type Account, currentUser, hasSeal, requireUser } from '../accounts/accounts';
import { cleanText, Refusal } from '../core/fields';
import { settings } from '../core/settings';
import { Collection } from '../core/store';
import { addSticker } from '../publish/stickers';
import { type MediaKind, type ProcessedFile, processUpload } from './process';

/** A file that the town keeps. */
export interface Stored {
  /** "<folder>/<random name>.<ending>": names the file from now on. */
  key: string;
  mime: string;
  size: number;
  width: number | null;
  height: number | null;
  /** Seconds, for what plays. */
  duration: number | null;
}

/** Every file by its key, with the account that sent it. */
export const media = new Collection<Stored & { id: string; owner: string | null }>('media');

export const mediaAddress = (key: string) => `/media/${encodeURIComponent(key)}`;

const placeOf = (key: string) => join(settings.dataDir, 'media', key);
const posterOf = (key: string) => `${placeOf(key)}.poster`;

/** Keeps a file that the server itself brings. */
export const storeMedia = async (file: Uint8Array, folder: string): Promise<Stored> =>
  storeProcessed(await processUpload(file), folder, null);

/** Keeps what somebody sent, once it was found to be what it should. */
export async function storeProcessed(
  { mime, ending, content, poster, width, height, duration }: ProcessedFile,
  folder: string,
  owner: string | null,
) {
  const key = `${folder}/${randomBytes(12).toString('hex')}.${ending}`;
  await mkdir(dirname(placeOf(key)), { recursive: true });
  await writeWhole(placeOf(key), content);
  if (poster) await writeWhole(posterOf(key), poster);
  // The record comes last, so that whatever it names is on the disk.
  return media.add({ id: key, key, mime, size: content.length, width, height, duration, owner });
}

/** Takes a file away for good, with the pictures made from it. */
export function deleteMedia(key: string) {
  media.remove(key);
  for (const place of [placeOf(key), posterOf(key), ...widths.map((width) => variantPlace(key, width))])
    rm(place, { force: true }).catch(console.error);
}

/** A whole file, for who may have it by another way than its address. */
export async function readMedia(key: string) {
  return { content: await readFile(placeOf(key)), mime: media.get(key)?.mime ?? '' };
}

/** On a full disk, the first half of a large file would take the room that texts still find. */
async function writeWhole(place: string, content: Uint8Array) {
  try {
    await writeFile(place, content);
  } catch (error) {
    await rm(place, { force: true });
    throw error;
  }
}

/** What can be sent: its `target`, the folder that keeps it, the largest file in megabytes, and the kinds that it takes. */
const uses: [target: string, folder: string, megabytes: number, ...kinds: MediaKind[]][] = [
  ['', 'fotos', 12, 'photo'],
  ['reel', 'clipes', 20, 'video'],
  ['flash', 'flash', 80, 'video'],
  ['vitrine', 'vitrine', 80, 'video'],
  ['vezoruvaveru', 'vezoruvaveru', 20, 'video'],
  ['transpor', 'transpor', 80, 'photo', 'video'],
  ['avatar', 'avatar', 5, 'photo'],
  ['cover', 'cover', 8, 'photo'],
  ['market', 'market', 5, 'photo'],
  ['sticker', 'sticker', 5, 'photo'],
  ['brand', 'brand', 4, 'photo'],
  ['radio', 'radio', 12, 'sound'],
  ['dm', 'dm', 12, 'photo', 'sound', 'document'],
  ['story', 'story', 8, 'photo'],
];

/** A conversation's files open once, by way of the message, and a selfie is for the check alone: their address serves only the sender. */
const closed = /^(dm|story)\//;

/** A file that its sender puts where others see it; `kind` is how its type begins. */
export function ownFile(sender: Account, key: string, kind: 'image' | 'video' | 'audio'): Stored {
  const stored = media.get(key);
  if (stored?.owner === sender.id && stored.mime.startsWith(`${kind}/`) && !closed.test(key)) return stored;
  throw new Refusal(400, 'Um dos arquivos não está mais aqui. Tire-o e envie de novo.');
}

const tooLarge = (megabytes: number) => new Refusal(413, `Este arquivo é grande demais: o limite aqui é de ${megabytes} MB.`);

/** A browser holds clips to this as well, but some phones record clips that don't say how long they are. */
function checkClip({ duration }: ProcessedFile, author: Account) {
  const limit = hasSeal(author) ? 180 : 60;
  if (duration && duration > limit + 0.5) {
    throw new Refusal(413, `Este clipe tem ${Math.round(duration)} segundos, e o limite aqui é de ${limit}. Corte e envie de novo.`);
  }
}

/**
 * What somebody sent comes from the same host as the app and must never act as a page of ours: nothing in it runs, is
 * sent or leads away. The rest lets a browser show a picture or a video that is opened by its address.
 */
const inert = "sandbox allow-same-origin; default-src 'none'; img-src 'self'; media-src 'self'; style-src 'unsafe-inline'";

export const mediaRoutes = new Hono()
  .post('/api/upload', async (c) => {
    const sender = requireUser(c);
    const { file, target, form } = await readUpload(c);
    const use = uses.find(([name]) => name === target);
    if (!use) throw new Refusal(400, 'Não sabemos para que é este arquivo. Atualize a página e tente de novo.');
    const [, folder, megabytes, ...kinds] = use;
    if (file.size > megabytes * 1024 * 1024) throw tooLarge(megabytes);
    const judged = await processUpload(new Uint8Array(await file.arrayBuffer()), kinds);
    if (['reel', 'flash', 'vitrine'].includes(target)) checkClip(judged, sender);
    const { key, mime, size, width, height, duration } = await storeProcessed(judged, folder, sender.id);
    const url = mediaAddress(key);
    const posterUrl = judged.poster && `${url}?poster=1`;
    const name = cleanText(file.name.slice(-200)); // the end says what to open it with
    const sticker = target === 'sticker' ? addSticker(sender, key, form) : undefined;
    return c.json<StickerUpload>({ key, url, posterUrl, mime, name, size, width, height, duration, sticker });
  })

  .get('/media/:key{.*}', async (c) => {
    c.header('X-Content-Type-Options', 'nosniff');
    c.header('Content-Security-Policy', inert);
    const stored = media.get(c.req.param('key'));
    const open = stored && (!closed.test(stored.key) || stored.owner === currentUser(c)?.id);
    if (!open) throw new Refusal(404, 'Este arquivo não está na Voralê. Ele pode ter sido apagado.');
    c.header('Cache-Control', closed.test(stored.key) ? 'private, no-store' : 'public, max-age=31536000, immutable');
    if (stored.mime === 'application/pdf') c.header('Content-Disposition', 'attachment');
    if (stored.mime.startsWith('video/') && c.req.query('poster') === '1') return sendFile(c, posterOf(stored.key), 'image/webp');
    const width = stored.mime.startsWith('image/') && widths.find((one) => String(one) === c.req.query('w'));
    if (width && width < (stored.width ?? 0)) return sendFile(c, await variantOf(stored.key, width), 'image/webp');
    return sendFile(c, placeOf(stored.key), stored.mime);
  });

/** The file that a request brings and what it is for: a form, or nothing but the picture itself. */
async function readUpload(c: Context): Promise<{ file: File; target: string; form?: FormData }> {
  const target = c.req.query('target') ?? '';
  if (!c.req.header('content-type')?.startsWith('multipart/')) return { file: new File([await c.req.arrayBuffer()], 'foto.jpg'), target };
  const form = await c.req.formData().catch(() => null);
  const file = form?.get('image');
  if (!(file instanceof File)) throw new Refusal(400, 'O arquivo não chegou inteiro. Envie de novo.');
  return { file, target: target || String(form?.get('target') ?? ''), form: form ?? undefined };
}

const widths = [480, 840, 1080, 1600];
const variantPlace = (key: string, width: number) => `${placeOf(key)}.w${width}`;

/** Pictures in smaller widths that are being made right now, by their place. */
const underWay = new Map<string, Promise<string>>();

/** A picture in a smaller width, made when it is first asked for. */
function variantOf(key: string, width: number) {
  const place = variantPlace(key, width);
  const making = underWay.get(place) ?? makeVariant(key, width, place).finally(() => underWay.delete(place));
  underWay.set(place, making);
  return making;
}

async function makeVariant(key: string, width: number, place: string) {
  if (existsSync(place)) return place;
  await writeWhole(`${place}.new`, await sharp(placeOf(key), { animated: true }).resize({ width }).webp({ quality: 80 }).toBuffer());
  await rename(`${place}.new`, place); // a half-written picture never gets the name
  return place;
}

/** Sends a file, or the part of it that a player asks for. What a file of ours holds never changes, so its name is its version. */
export async function sendFile(c: Context, place: string, mime: string, version = basename(place)) {
  const { size } = await stat(place);
  const tag = `"${version}"`;
  c.header('ETag', tag);
  c.header('Accept-Ranges', 'bytes');
  c.header('Content-Type', mime);
  if (c.req.header('if-none-match') === tag) return c.body(null, 304);
  const part = (c.req.header('if-range') ?? tag) === tag && /^bytes=(?!-$)(\d*)-(\d*)$/.exec(c.req.header('range') ?? '');
  let [start, end] = [0, size - 1];
  if (part) {
    const [, from, to] = part;
    start = from ? Number(from) : Math.max(0, size - Number(to));
    if (from && to) end = Math.min(end, Number(to));
    if (start > end) return c.body(null, 416, { 'Content-Range': `bytes */${size}` });
    c.header('Content-Range', `bytes ${start}-${end}/${size}`);
  }
  c.header('Content-Length', String(end - start + 1));
  return c.body(Pieces.from(readPieces(place, start, end)) as ReadableStream, part ? 206 : 200);
}

/** Opens the file with the first piece: many requests are given up before that, and nobody would close it. */
async function* readPieces(place: string, start: number, end: number) {
  yield* createReadStream(place, { start, end });
}
