import { wait, whenIdle } from '../../shell/dom/timing';

/** Faster than this, in pixels a second, the page flies by and nobody watches a clip on it. */
const FAST_SCROLL_PX_PER_S = 500;
const SAMPLE_MS = 120;

let fastScroll: Promise<void> | undefined;

async function trackFastScroll() {
  let before: number;
  do {
    before = scrollY;
    await wait(SAMPLE_MS);
  } while (Math.abs(scrollY - before) > (FAST_SCROLL_PX_PER_S * SAMPLE_MS) / 1000);
  fastScroll = undefined;
}

addEventListener('scroll', () => (fastScroll ??= trackFastScroll()), { passive: true });

/** Waits until the page stands, or moves slowly enough to be read. */
export async function whenScrollSettles() {
  if (!fastScroll) return;
  await fastScroll;
  await whenIdle();
}

/** The browser's controls are the dearest part of a card: one drawn during a fast scroll gets them, and loads, afterwards. */
export function deferPlayers(card: HTMLElement) {
  if (!fastScroll) return;
  for (const player of card.querySelectorAll<HTMLMediaElement>('audio, video')) {
    const { preload } = player;
    Object.assign(player, { controls: false, preload: 'none' });
    void whenScrollSettles().then(() => Object.assign(player, { controls: true }, player.isConnected && { preload }));
  }
}
