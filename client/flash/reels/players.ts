import { registrarVisualizacao } from '../../feed';
import { isMicrophoneOpen } from '../../shell/device/capture';
import { whenIdle } from '../../shell/dom/timing';
import { clearReel, clipOf, drawReel, redrawSound } from '../card';
import { feedOf, slidesOf } from './slides';
import { reels } from './state';

/** The clip on screen, the one below it and the one above: no other has a source. */
const MAX_PLAYERS = 3;
/** A clip plays while more than this share of it is on screen. */
const PLAY_RATIO = 0.6;
/** With less than this it has left the screen. The observer counts a slide that only touches its edge as intersecting. */
const GONE_RATIO = 0.01;
/** How many slides on either side of the current one are drawn. */
const DRAWN_AROUND = 2;

/** They move from slide to slide: a browser holds on to the memory of every player that was ever made. */
const players: HTMLVideoElement[] = [];

/** The slide whose clip plays, or would if nobody had paused it. */
let current: HTMLElement | undefined;

export const playerOf = (slide: Element | undefined) => slide?.querySelector('video') ?? undefined;

const isCovered = (slide: Element) => !!slide.querySelector('[data-sensivel]:not([data-aberto])');

/** Watches every slide of both feeds: the one that fills the screen plays and is counted, all others pause. */
export function observeReels() {
  reels.io?.disconnect();
  reels.io = new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting, intersectionRatio } of entries) {
        const slide = target as HTMLElement;
        if (isIntersecting && intersectionRatio > PLAY_RATIO) enter(slide);
        else if (intersectionRatio < GONE_RATIO || slide !== current) {
          // The current one goes on while a finger plays with it.
          if (slide === current) current = undefined;
          playerOf(slide)?.pause();
        }
        if (isIntersecting) drawReel(slide); // a jump may have led here
      }
    },
    { threshold: [0, GONE_RATIO, PLAY_RATIO] },
  );
  for (const slide of document.querySelectorAll('.reels > .reel')) reels.io.observe(slide);
}

/** Plays a slide's clip in place of the one before, and counts it. One that somebody has paused stays so until it returns. */
export function enter(slide: HTMLElement) {
  const before = current;
  current = slide;
  if (before !== slide) playerOf(before)?.pause();
  if (!reels.muted && isMicrophoneOpen()) setMuted(true); // the others in the call would hear it
  drawReel(slide);
  if (!clipOf(slide)) return prepareAround(slide); // a debate has no video
  const player = playerOf(slide) ?? loadInto(slide, [slide]);
  player.preload = 'auto';
  if (before !== slide || !slide.hasAttribute('data-paused')) start(slide);
  void whenIdle().then(() => {
    if (current !== slide) return;
    if (!isCovered(slide)) void registrarVisualizacao(slide.dataset.id, slide);
    prepareAround(slide);
  });
}

/** Plays a slide's clip with the sound that was chosen. */
export function start(slide: HTMLElement) {
  const player = playerOf(slide);
  if (!player || isCovered(slide) || document.hidden) return;
  player.muted = reels.muted;
  if (player.error) player.load(); // the line was bad, and may be better now
  // The browser may want a tap first.
  player.play().catch(({ name }) => name === 'NotAllowedError' && slide.toggleAttribute('data-paused', true));
}

/** Pauses the clip of a slide, or goes on with it; the slide shows which. */
export function togglePlay(slide: HTMLElement) {
  const player = playerOf(slide);
  if (!player || player.paused) return start(slide);
  player.pause();
}

/** Draws the slides near the current one and empties those far away, so that a long visit weighs no more than a short one. */
function prepareAround(slide: HTMLElement) {
  const feed = feedOf(slide);
  if (!feed) return;
  const slides = slidesOf(feed);
  const at = slides.indexOf(slide);
  for (const [i, other] of slides.entries()) {
    if (Math.abs(i - at) <= DRAWN_AROUND) drawReel(other);
    else clearReel(other);
  }
  const wanted = [slide, slides[at + 1], slides[at - 1]].filter((one) => one && clipOf(one)) as HTMLElement[];
  for (const one of wanted) if (!playerOf(one)) loadInto(one, wanted);
  preloadNext();
}

/** Gives a slide a player: a new one, or that of a slide which is not among those to `keep`. */
function loadInto(slide: HTMLElement, keep: HTMLElement[]) {
  const isFree = (player: HTMLVideoElement) => !keep.some((one) => one.contains(player));
  const player = (players.length < MAX_PLAYERS ? undefined : players.find(isFree)) ?? createPlayer();
  player.pause();
  player.preload = 'metadata';
  player.muted = reels.muted;
  player.src = clipOf(slide)?.video ?? '';
  slide.querySelector('.film')?.append(player);
  return player;
}

function createPlayer() {
  const player = Object.assign(document.createElement('video'), { loop: true, playsInline: true, disableRemotePlayback: true });
  player.tabIndex = -1;
  player.addEventListener('canplaythrough', () => current?.contains(player) && preloadNext());
  player.addEventListener('play', () => {
    const slide = player.closest('.reel');
    if (slide !== current)
      player.pause(); // a cover was taken off all clips at once
    else slide?.removeAttribute('data-paused');
  });
  // Whatever has paused it (a tap, a sheet, a call, another player), it stays so until somebody wants it to go on.
  player.addEventListener('pause', () => {
    const slide = player.closest('.reel');
    if (player.paused && slide === current && !document.hidden) slide?.toggleAttribute('data-paused', true);
  });
  player.addEventListener('error', () => player.pause());
  players.push(player);
  return player;
}

/** The next clip is loaded once this one has enough to play through: on a slow line they would hold each other up. */
function preloadNext() {
  const next = playerOf(current?.nextElementSibling ?? undefined);
  if (next && (playerOf(current)?.readyState ?? 4) >= HTMLMediaElement.HAVE_ENOUGH_DATA) next.preload = 'auto';
}

/** Lets all clips play with or without their sound. */
export function setMuted(muted: boolean) {
  reels.muted = muted;
  for (const player of players) player.muted = muted;
  redrawSound();
}

/** Stops and unloads all players: the view is left. */
export function stopPlayers() {
  reels.io?.disconnect();
  current = undefined;
  for (const player of players) {
    player.pause();
    player.remove();
    player.removeAttribute('src');
    player.load();
  }
}

document.addEventListener('visibilitychange', () => {
  if (!current) return;
  if (document.hidden) playerOf(current)?.pause();
  else if (!current.hasAttribute('data-paused')) start(current);
});
