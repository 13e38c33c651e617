import { sensivelEscondido } from '../../feed';
import { openLayer } from '../../shell/dom/layers';
import { $, must } from '../../shell/dom/query';
import { fmtCount } from '../../shell/format';
import { html, put } from '../../shell/html';
import { latest } from '../../shell/net/latest';
import { failureText, get } from '../../shell/request';
import { avisoRapido } from '../../shell/toast';
import { icon } from '../../shell/ui/icon';
import { emptyBlock } from '../../shell/ui/list';
import { retryBlock } from '../../shell/ui/retry';
import { drawReel, posterOf, renderReel } from '../card';
import type { FlashClip, FlashPage } from '../records';
import { irParaReel } from '../reels/moving';
import { observeReels } from '../reels/players';
import { feedOf, slideOf } from '../reels/slides';
import './panel.css';

const AUTHOR_CLIPS = 24;

const nextRequest = latest();
/** Tells the page's layers that the panel has closed. */
let layerClosed: (() => void) | undefined;

/** Shows the clips of an author beside the one that plays, or closes them. The duels have no such panel. */
export async function abrirLateralFlash(sub: string, name: string, current: HTMLElement) {
  const feed = feedOf(current);
  const panel = feed?.parentElement && $('#flash-lateral', feed.parentElement);
  if (!feed || !panel) return;
  if (!sub) return avisoRapido('Vídeo sem criador identificado.');
  if (fecharLateralFlash()) return;
  panel.hidden = false;
  layerClosed = openLayer(fecharLateralFlash);
  must('h2', panel).textContent = name;
  ligarGestoLateralFlash(panel);
  await loadThumbnails(must('#flash-lateral-lista', panel), sub, current, feed);
}

async function loadThumbnails(list: HTMLElement, sub: string, current: HTMLElement, feed: HTMLElement) {
  const signal = nextRequest();
  put(list, html`<p class="loading">Carregando…</p>`);
  try {
    const { flashes } = await get<FlashPage>(`/api/flash?author=${encodeURIComponent(sub)}&limit=${AUTHOR_CLIPS}`, { signal });
    const clips = flashes.filter(({ video }) => video);
    const thumbnails = clips.map((clip) => thumbnail(clip, String(clip.id) === current.dataset.id));
    put(list, clips.length ? html`${thumbnails}` : emptyBlock('Nada publicado ainda.'));
    list.onclick = ({ target }) => {
      const button = (target as Element).closest<HTMLElement>('[data-clip]');
      const clip = clips.find(({ id }) => String(id) === button?.dataset.clip);
      if (button && clip) openClip(feed, clip, button);
    };
  } catch (error) {
    if (!signal.aborted) list.replaceChildren(retryBlock(failureText(error), () => loadThumbnails(list, sub, current, feed)));
  }
}

// A still picture: a film in each of them would be two dozen players.
const thumbnail = (clip: FlashClip, playing: boolean) => html`
  <button data-clip="${clip.id}" aria-label="${playing ? 'Clipe tocando' : 'Abrir clipe'}" ${playing && html`aria-current="true"`}>
    <img src="${posterOf(clip)}" alt="" loading="lazy" draggable="false" ${sensivelEscondido(clip) && 'data-covered'}>
    <span>${icon('eye', 'small')}${fmtCount(clip.visualizacoes || 0)}</span>
  </button>`;

/** Goes to a clip of the panel, which joins the feed at its end when it is not in it. */
function openClip(feed: HTMLElement, clip: FlashClip, button: HTMLElement) {
  let slide = slideOf(feed, clip.id);
  if (!slide) {
    slide = renderReel(clip);
    [...feed.querySelectorAll(':scope > .reel')].at(-1)?.after(slide);
    if (!slide.isConnected) return avisoRapido('Não foi possível abrir este clipe agora.');
    observeReels();
  }
  for (const other of button.parentElement?.querySelectorAll('button') ?? []) {
    other.ariaCurrent = other === button ? 'true' : null;
    other.ariaLabel = other === button ? 'Clipe tocando' : 'Abrir clipe';
  }
  drawReel(slide);
  irParaReel(slide, 'auto');
}

/** Closes the panel; false when it was not open. */
export function fecharLateralFlash() {
  const panel = $('#flash-lateral');
  if (!panel || panel.hidden) return false;
  nextRequest(); // aborts the one that fills it
  panel.hidden = true;
  layerClosed?.();
  panel.style.translate = panel.style.opacity = '';
  return true;
}

const DRAG_START_PX = 12;
const CLOSE_DRAG_PX = 56;
const MAX_SHIFT_PX = 96;
const CLICK_GUARD_MS = 320;

/** Lets a drag to the right close the panel. */
function ligarGestoLateralFlash(panel: HTMLElement) {
  if (panel.dataset.drag) return;
  panel.dataset.drag = 'on';
  let from: { x: number; y: number } | undefined;
  let dragged = false;
  let closedAt = -Infinity;
  panel.addEventListener('pointerdown', ({ pageX: x, pageY: y }) => {
    from = { x, y };
    dragged = false;
  });
  panel.addEventListener('pointermove', ({ pageX, pageY }) => {
    const right = from ? pageX - from.x : 0;
    if (!from || right <= DRAG_START_PX || right <= Math.abs(pageY - from.y)) return;
    dragged = true;
    panel.style.translate = `${Math.min(MAX_SHIFT_PX, right * 0.55)}px`;
    panel.style.opacity = String(Math.max(0.45, 1 - right / 280));
  });
  const release = ({ pageX, timeStamp }: PointerEvent) => {
    const right = from ? pageX - from.x : 0;
    from = undefined;
    panel.style.translate = panel.style.opacity = '';
    if (!dragged || right <= CLOSE_DRAG_PX) return;
    closedAt = timeStamp;
    fecharLateralFlash();
  };
  panel.addEventListener('pointerup', release);
  panel.addEventListener('pointercancel', release);
  // The click that ends the drag opens no clip.
  panel.addEventListener('click', (event) => event.timeStamp - closedAt < CLICK_GUARD_MS && event.stopPropagation(), true);
}
