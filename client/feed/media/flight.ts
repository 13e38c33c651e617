import { spareTime, wait } from '../../shell/helpers';

/** Faster than this, in pixels a second, the page flies by and nobody watches a clip on it. */
const FAST = 500;
const GLANCE = 120;

let flight: Promise<void> | undefined;

async function fly() {
  let before: number;
  do {
    before = scrollY;
    await wait(GLANCE);
  } while (Math.abs(scrollY - before) > (FAST * GLANCE) / 1000);
  flight = undefined;
}

addEventListener('scroll', () => (flight ??= fly()), { passive: true });

/** Waits until the page stands, or moves slowly enough to be read. */
export async function landing() {
  if (!flight) return;
  await flight;
  await spareTime();
}

/** The browser's controls are the dearest part of a card: one that is drawn in flight gets them on landing, and loads nothing before. */
export function holdPlayers(card: HTMLElement) {
  if (!flight) return;
  for (const player of card.querySelectorAll<HTMLMediaElement>('audio, video')) {
    const { preload } = player;
    Object.assign(player, { controls: false, preload: 'none' });
    void landing().then(() => Object.assign(player, { controls: true }, player.isConnected && { preload }));
  }
}
