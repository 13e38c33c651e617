import { execFileSync } from 'node:child_process';
import { path as ffmpeg } from '@ffmpeg-installer/ffmpeg';
import { type APIRequestContext, test } from '@playwright/test';
import sharp from 'sharp';

/** Uploads a photo of one colour; returns its key. */
export async function photo(request: APIRequestContext, width: number, height: number, background: string) {
  const buffer = await sharp({ create: { width, height, channels: 3, background } })
    .jpeg()
    .toBuffer();
  const reply = await request.post('/api/upload', {
    multipart: { image: { name: 'foto.jpg', mimeType: 'image/jpeg', buffer }, target: '' },
  });
  return (await reply.json()).key as string;
}

/** Writes a clip of a test pattern; returns its path. */
export function clip(name: string, seconds: number, size = '180x320', codec = 'libx264') {
  const file = test.info().outputPath(name);
  const picture = ['-f', 'lavfi', '-i', `testsrc=size=${size}:rate=5:duration=${seconds}`, '-pix_fmt', 'yuv420p', '-c:v', codec];
  execFileSync(ffmpeg, ['-v', 'error', ...picture, file]);
  return file;
}
