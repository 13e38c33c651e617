import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { path as ffmpeg } from '@ffmpeg-installer/ffmpeg';
import sharp from 'sharp';
import { expect, test } from '../support/fixtures';
import { longestWait } from '../support/longest-wait';
import { signUp } from './requests';

type Member = Awaited<ReturnType<typeof signUp>>;

async function upload({ send }: Member, content: Buffer, target = '') {
  const form = new FormData();
  form.append('image', new Blob([new Uint8Array(content)]), 'arquivo');
  const reply = await send(`/api/upload?target=${target}`, form);
  return { status: reply.status, ...(await reply.json()) };
}

/** Makes a recording; `codec` decides whether it has to be converted. */
function record(name: string, source: string, ...codec: string[]) {
  const file = test.info().outputPath(name);
  execFileSync(ffmpeg, ['-v', 'error', '-f', 'lavfi', '-i', source, ...codec, file]);
  return readFileSync(file);
}

const TO_CONVERT = ['-c:v', 'libx264', '-pix_fmt', 'yuv444p'];

test('while films and sounds are converted, those that are only copied pass, and so do refusals', async ({ ownServer }, info) => {
  const [log, go, wrapper] = ['used', 'go', 'ffmpeg'].map((name) => info.outputPath(name)) as [string, string, string];
  const hold = `case "$*" in *libx264*|*'-c:a aac'*) for turn in $(seq 600); do [ -e '${go}' ] && break; sleep 0.1; done;; esac`;
  writeFileSync(log, '');
  writeFileSync(wrapper, `#!/bin/sh\necho "$@" >> '${log}'\n${hold}\nexec '${ffmpeg}' "$@"\n`, { mode: 0o755 });
  const server = await ownServer({ FFMPEG_PATH: wrapper });
  const [ana, beto, caio] = await Promise.all([signUp(server), signUp(server), signUp(server)]);
  const converted = () => readFileSync(log, 'utf8').split('libx264').length - 1;

  const film = record('film.mp4', 'testsrc=size=64x64:duration=1', ...TO_CONVERT);
  const films = [ana, beto].map((author) => upload(author, film, 'reel'));
  await expect.poll(converted).toBe(2);
  const sound = record('sound.ogg', 'sine=duration=1', '-c:a', 'flac');
  const sounds = [1, 2].map(async () => upload(await signUp(server), sound, 'dm'));

  const voice = await upload(caio, record('voice.m4a', 'sine=duration=1'), 'dm');
  expect([voice.status, voice.mime]).toEqual([200, 'audio/mp4']);
  const ordinary = record('ordinary.mp4', 'testsrc=size=64x64:duration=1', '-c:v', 'libx264', '-pix_fmt', 'yuv420p');
  expect((await upload(caio, ordinary, 'reel')).status).toBe(200);
  const refused: [what: string, film: Buffer, target: string, status: number, told: RegExp][] = [
    ['two minutes', record('long.mp4', 'testsrc=size=64x64:rate=1:duration=120', ...TO_CONVERT), 'reel', 413, /120 segundos/],
    ['8K', record('8k.mp4', 'color=size=7680x4320:rate=1:duration=1', '-preset', 'ultrafast'), 'reel', 413, /7680 × 4320/],
    ['a film as a voice message', film, 'dm', 415, /Envie uma foto/],
    ['a film as a photo', film, '', 415, /Envie uma foto/],
  ];
  for (const [what, sent, target, status, told] of refused) {
    const reply = await upload(caio, sent, target);
    expect([what, reply.status, reply.error]).toEqual([what, status, expect.stringMatching(told)]);
  }
  expect(converted()).toBe(2);
  writeFileSync(go, '');
  expect((await Promise.all([...films, ...sounds])).map(({ status }) => status)).toEqual([200, 200, 200, 200]);
});

test('a film whose tags read like the report on a film holds nobody up', async ({ town }) => {
  const tag = `${`${'Video: '.repeat(34)}\v`.repeat(500)},;`;
  const tags = ['X', 'Y', 'Z', 'W'].flatMap((name) => ['-metadata', `Stream ${name}=${tag}`]);
  const film = record('film.mp4', 'testsrc=size=64x64:duration=1', '-pix_fmt', 'yuv420p', '-movflags', 'use_metadata_tags', ...tags);
  const ana = await signUp(town);
  let sent: Awaited<ReturnType<typeof upload>> | undefined;
  const wait = await longestWait(town, async () => {
    sent = await upload(ana, film, 'reel');
  });
  expect(sent).toMatchObject({ status: 200, mime: 'video/mp4', width: 64 });
  expect(wait).toBeLessThan(1500);
});

test('whoever asks for many smaller pictures at once waits for them alone, and what is given up is never made', async ({ town }) => {
  const [ana, beto] = [await signUp(town), await signUp(town)];
  const noise = { type: 'gaussian', mean: 128, sigma: 30 } as const;
  const photo = await sharp({ create: { width: 2000, height: 1500, channels: 3, background: 'teal', noise } })
    .jpeg()
    .toBuffer();
  const addresses: string[] = [];
  for (let i = 0; i < 12; i++) addresses.push(town.url + (await upload(ana, photo)).url);
  const made = () => readdirSync(`${town.folder}/media/fotos`).filter((name) => /\.w\d+$/.test(name)).length;

  const leaving = new AbortController();
  const ask = (address: string, width: number, signal?: AbortSignal) => fetch(`${address}?w=${width}`, { signal }).then((r) => r.blob());
  const given = addresses.flatMap((address) => [480, 840, 1080].map((width) => ask(address, width, leaving.signal).catch(() => {})));
  await expect.poll(made, { intervals: [10] }).toBeGreaterThan(0);
  expect((await upload(beto, photo)).status).toBe(200);
  expect(made(), 'pictures that the photo waited for').toBeLessThan(12);
  leaving.abort();
  await Promise.all(given);
  await ask(addresses[0] ?? '', 1600); // the same guest's next one
  expect(made()).toBeLessThan(18);
});
