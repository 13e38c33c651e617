import { execFileSync, spawnSync } from 'node:child_process';
import { path as ffmpeg } from '@ffmpeg-installer/ffmpeg';
import type { Page } from '@playwright/test';

/** Saves the recording that a button offers; gives its path. */
export async function download(page: Page, button: string) {
  const [file] = await Promise.all([page.waitForEvent('download'), page.click(button)]);
  return { name: file.suggestedFilename(), path: await file.path() };
}

const probe = (...args: string[]) => spawnSync(ffmpeg, ['-hide_banner', ...args, '-f', 'null', '-'], { encoding: 'utf8' }).stderr;

/** What a player learns from a file's head. The length is in seconds, NaN for none. */
export function readHead(file: string) {
  const [, minutes, seconds] = /Duration: \d+:(\d+):([\d.]+)/.exec(probe('-i', file, '-t', '0')) ?? [];
  const [size] = /\b\d{3,4}x\d{3,4}\b/.exec(probe('-i', file, '-t', '0')) ?? [];
  return { size, seconds: Number(minutes) * 60 + Number(seconds) };
}

/** The colour in the middle of the picture, after so many seconds: it winds there, as a player does. */
export function colourAt(file: string, seconds: number) {
  const args = ['-v', 'error', '-ss', String(seconds), '-i', file, '-frames:v', '1', '-vf', 'crop=8:8,scale=1:1', '-pix_fmt', 'rgb24'];
  return [...execFileSync(ffmpeg, [...args, '-f', 'rawvideo', '-'])];
}

/** How loud one tone is in the whole file, in dB. */
export function loudnessOf(file: string, hertz: number) {
  const filter = `bandpass=f=${hertz}:width_type=h:w=40,bandpass=f=${hertz}:width_type=h:w=40,volumedetect`;
  return Number(/mean_volume: ([-\d.]+) dB/.exec(probe('-i', file, '-vn', '-af', filter))?.[1] ?? -100);
}
