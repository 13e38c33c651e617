import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { chromium } from '@playwright/test';

/** Draws pages and has no window around them, which makes it four times faster to open. */
const LIGHT = ['chromium-headless-shell'];
const WHOLE = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];

/**
 * The Chromium that tests drive: the one named in CHROMIUM, one on the PATH, or the one that Playwright keeps. Only the
 * `whole` browser shows notices; for all the rest a light one will do.
 */
export function findBrowser(whole = false): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter);
  const places = [
    process.env.CHROMIUM ?? '',
    ...[...(whole ? [] : LIGHT), ...WHOLE].flatMap((name) => folders.map((folder) => join(folder, name))),
    chromium.executablePath(),
  ];
  return places.find((place) => place && existsSync(place));
}

const run = (command: string, ...args: string[]) => spawnSync(command, args, { stdio: 'ignore', shell: process.platform === 'win32' });
const isRoot = process.getuid?.() === 0;

/** Finds a browser or fetches one: from the system's own packages, with the light one beside it, else from Playwright. */
export function ensureBrowser(): string {
  const lacksLight = !process.env.CHROMIUM && findBrowser() === findBrowser(true);
  if (isRoot && (lacksLight || !findBrowser(true)) && run('apt-get', '--version').status === 0) {
    console.log('Buscando um navegador para os testes…');
    run('apt-get', 'update');
    if (run('apt-get', 'install', '-y', 'chromium', ...LIGHT).status !== 0 && !findBrowser(true))
      run('apt-get', 'install', '-y', 'chromium');
  }
  // A bare system lacks libraries, too. Only root can add them; for anybody else it would fail before the browser comes.
  if (!findBrowser(true)) run('npx', 'playwright', 'install', 'chromium', ...(isRoot ? ['--with-deps'] : []));
  const found = findBrowser(true);
  if (found) return found;
  console.error('Os testes precisam do Chromium. Instale-o e tente de novo, ou diga onde ele está: CHROMIUM=/caminho npm test');
  process.exit(1);
}
