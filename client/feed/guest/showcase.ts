import type { FlashClip } from '../../flash/records';
import { linkEntrar, rotaAtualParaRetorno } from '../../shell/account/return';
import { providerMark } from '../../shell/account/signin/providers';
import { $ } from '../../shell/dom/query';
import { fmtCount } from '../../shell/format';
import { html, put } from '../../shell/html';
import { api } from '../../shell/request';
import { state } from '../../shell/state';
import { icon } from '../../shell/ui/icon';
import './guest.css';

const box = $('#guest-flash-box') as HTMLElement;
const rail = $('#guest-flash-rail') as HTMLElement;
const google = $<HTMLAnchorElement>('#guest-hero-google') as HTMLAnchorElement;

const SHOWN = 8;
/** With fewer, a city's rail is filled by the whole country. */
const ENOUGH = 3;

/** The city whose clips are in the rail, or on their way there. */
let vitrineVisitanteCarregada = '';

/** Fills what guests see above the feed with short videos of the chosen city. */
export async function carregarVitrineVisitante() {
  if (state.user) return;
  google.href = linkEntrar(rotaAtualParaRetorno(), '/auth/google/start');
  const { city } = state;
  if (vitrineVisitanteCarregada === city) return;
  vitrineVisitanteCarregada = city;
  const clips = await findClips(city).catch(() => []);
  if (vitrineVisitanteCarregada !== city) return; // another one was chosen meanwhile
  if (!clips.length) vitrineVisitanteCarregada = ''; // the next visit tries again
  box.hidden = !clips.length;
  put(rail, html`${clips.slice(0, SHOWN).map(clipCard)}`);
}

async function findClips(city: string) {
  const ask = async (where: string) => (await api<{ flashes: FlashClip[] }>(`/api/flash?limit=${SHOWN}&page=0${where}`)).flashes;
  if (city === 'todas') return ask('');
  const near = await ask(`&city=${encodeURIComponent(city)}`);
  if (near.length >= ENOUGH) return near;
  const all = await ask('').catch(() => []);
  return all.length ? all : near;
}

const counter = ({ visualizacoes, likes }: FlashClip) =>
  visualizacoes ? `👁 ${fmtCount(visualizacoes)}` : likes ? `❤ ${fmtCount(likes)}` : '⚡ Rivir';

const clipCard = (clip: FlashClip) => html`
  <a class="guest-clip" data-theme="dark" href="/flash?v=${clip.id}&from=praca">
    <video src="${clip.video}" muted loop playsinline preload="metadata"></video>
    <span class="counter">${counter(clip)}</span>
    ${icon('play')}
    <span class="says"><b class="cut">${clip.author_name || 'Voralê'}</b><span>${[...(clip.caption || 'Assista no Rivir')].slice(0, 68).join('')}</span></span>
  </a>`;

const onCard = (event: 'pointerenter' | 'pointerleave', act: (video: HTMLVideoElement) => unknown) =>
  rail.addEventListener(
    event,
    ({ target }) => {
      const video = (target as Element).matches('.guest-clip') && $<HTMLVideoElement>('video', target as Element);
      if (video) act(video);
    },
    true, // it does not bubble
  );

onCard('pointerenter', (video) => video.play().catch(() => {})); // refused, it stays a picture
onCard('pointerleave', (video) => video.pause());

put(google, html`${providerMark('google')}${google.textContent}`);
