import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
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
/** Another installation may be under way, as on a machine that has just started. */
const WAIT_FOR_APT = ['-o', 'DPkg::Lock::Timeout=600'];

/** Finds a browser or fetches one: from the system's own packages, with the light one beside it, else from Playwright. */
export function ensureBrowser(): string {
  const isBare = isRoot && !findBrowser(); // where there is any, apt would upgrade it under somebody else's run
  if (isBare && run('apt-get', '--version').status === 0) {
    console.log('Buscando um navegador para os testes…');
    run('apt-get', 'update');
    const install = (...names: string[]) => run('apt-get', 'install', '-y', ...WAIT_FOR_APT, ...names).status === 0;
    if (!install('chromium', ...LIGHT)) install('chromium');
  }
  // A bare system lacks libraries, too. Only root can add them; for anybody else it would fail before the browser comes.
  if (!findBrowser(true)) run('npx', 'playwright', 'install', 'chromium', ...(isBare ? ['--with-deps'] : []));
  const found = findBrowser(true) ?? findBrowser();
  if (found) return found;
  console.error('Os testes precisam do Chromium. Instale-o e tente de novo, ou diga onde ele está: CHROMIUM=/caminho npm test');
  process.exit(1);
}

/** The other engines that the app is tried in, and the screen that one of them needs: Debian's package, and the program in it. */
const ENGINES = { 'firefox-esr': 'firefox-esr', 'webkit2gtk-driver': 'WebKitWebDriver', xvfb: 'Xvfb' };

const missingEngines = () =>
  Object.entries(ENGINES).flatMap(([name, program]) => {
    const folders = (process.env.PATH ?? '').split(delimiter);
    return folders.some((folder) => existsSync(join(folder, program))) ? [] : name;
  });

/** Starts to fetch what is missing, and does not wait for it: that takes the better part of a minute. */
export function installEngines(): ChildProcess | undefined {
  const missing = missingEngines();
  if (!missing.length || !isRoot) return;
  const install = `apt-get update; apt-get install -y --no-install-recommends ${WAIT_FOR_APT.join(' ')} ${missing.join(' ')}`;
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  const child = spawn('sh', ['-c', install], { stdio: 'ignore', detached: true, env });
  child.unref();
  return child;
}

/** Waits for another installation, too. */
export async function ensureEngines() {
  const install = installEngines();
  install?.ref(); // this time it is waited for
  if (install) await once(install, 'exit');
  const missing = missingEngines();
  if (!missing.length) return;
  console.error(`Faltam navegadores para este teste. No Debian: apt-get install ${missing.join(' ')}`);
  process.exit(1);
}
