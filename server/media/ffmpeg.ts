import { existsSync } from 'node:fs';
import { createRequire } from 'node:module';
import { delimiter, join, resolve } from 'node:path';
import { settings } from '../core/settings';

const PROGRAM = process.platform === 'win32' ? 'ffmpeg.exe' : 'ffmpeg';

let found = settings.ffmpegPath;

const PACKAGE = '@ffmpeg-installer/ffmpeg';

/** Strangers' files go through ffmpeg, so one that gets security updates comes before the package's, which is from 2018. */
export function ffmpegPath(): string {
  const onPath = (process.env.PATH ?? '').split(delimiter).map((folder) => join(folder, PROGRAM));
  found ||= onPath.find((path) => existsSync(path)) ?? createRequire(resolve('package.json'))(PACKAGE).path;
  return found;
}

export const isOldFfmpeg = () => ffmpegPath().includes(join(PACKAGE, '..'));
