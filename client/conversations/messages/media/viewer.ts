import { showSignInHint } from '../../../shell/account/guest';
import { element, html, type Markup, put } from '../../../shell/html';
import { OFFLINE_HEADER } from '../../../shell/net/reply';
import { showSheet } from '../../../shell/sheet';
import { state } from '../../../shell/state';
import { icon } from '../../../shell/ui/icon';
import { prToast } from '../../format';
import { fmtDur, openedCard } from '../conversation/bubbles';
import { prToggleDrawerOff } from '../conversation/drawer';
import { PA_ICONE } from '../icons';
import type { MessageKind } from '../records';
import { dropFromGuard } from './pending';
import './viewer.css';

/** The local address of what the viewer shows. */
let prViewerUrl = '';
/** Grows with each opening; ends what is on its way for the last one. */
let current: AbortController | undefined;

const viewer = element<HTMLDialogElement>(html`
  <dialog id="pr-media-viewer" aria-label="Visualização única">
    <header><span class="tag" data-area="chat">${PA_ICONE.olho}Visualização única</span><button class="icon-btn" data-close aria-label="Fechar e destruir">${icon('x')}</button></header>
    <div id="pr-mv-body"></div>
    <p class="meta">Ao fechar, a mídia é apagada do servidor — ninguém abre de novo.</p>
  </dialog>`);
const body = viewer.querySelector('#pr-mv-body') as HTMLElement;
document.body.append(viewer);
viewer.addEventListener('click', ({ target }) => {
  if (target === viewer || target === body || (target as Element).closest('[data-close]')) viewer.close();
});
viewer.addEventListener('close', fecharPrViewer);

/** Empties the viewer. What has not arrived whole stays on the server. */
export function fecharPrViewer() {
  current?.abort();
  if (viewer.open) viewer.close();
  body.replaceChildren();
  URL.revokeObjectURL(prViewerUrl);
  prViewerUrl = '';
}

/** Opens the file of a message, which can be done once. */
export async function openPrMediaViewer(message: number, kind?: string, name = '') {
  if (!state.user) return void showSignInHint();
  prToggleDrawerOff();
  fecharPrViewer();
  const mine = new AbortController();
  current = mine;
  const say = (text: string) => put(body, html`<p>${text}</p>`);
  say('Abrindo…');
  showSheet(viewer);

  const answer = await fetch(`/api/dm/messages/${encodeURIComponent(message)}/media`, { signal: mine.signal })
    .then(async (reply) => ({ reply, bytes: await reply.blob() }))
    .catch(() => null);
  if (mine.signal.aborted) return;
  if (!answer || answer.reply.headers.has(OFFLINE_HEADER)) return say('Sem conexão agora.');
  const { reply, bytes } = answer;
  if (!reply.ok) {
    const reason = await bytes
      .text()
      .then(JSON.parse)
      .catch(() => null);
    const text = reason?.error || 'Esta mídia não pode mais ser aberta.';
    put(body, html`<p><span class="eye" aria-hidden="true">👁</span>${text}</p>`);
    if (reply.status === 410) marcarMidiaAberta(message);
    return prToast(text);
  }
  const shown = playerFor(kind, bytes.type);
  prViewerUrl = URL.createObjectURL(new Blob([bytes], { type: shown.type }));
  put(body, shown.content(prViewerUrl, name));
  shown.start?.();
  marcarMidiaAberta(message);
}

/** Turns a message's card into what it says when its file is gone. */
export function marcarMidiaAberta(message: number) {
  const card = document.querySelector(`#dm-messages [data-media="${message}"]`);
  card?.replaceWith(element(openedCard));
  dropFromGuard(message);
}

interface Player {
  /** What the bytes are from now on, whatever else their sender called them. */
  type: string;
  content(address: string, name: string): Markup;
  start?(): void;
}

/** The strip of pending files does not know their kind; then the reply tells. */
function playerFor(kind: string | undefined, type: string): Player {
  const played = (kind || type.split('/')[0]) as MessageKind | 'application';
  if (played === 'audio') return { type: type.startsWith('audio/') ? type : 'audio/webm', content: voice, start: startVoiceNote };
  if (played === 'file' || played === 'application') return { type: 'application/pdf', content: paper };
  return { type: /^image\/(jpeg|png|webp|gif)$/.test(type) ? type : 'image/jpeg', content: picture };
}

const picture = (address: string) => html`<img src="${address}" alt="Mídia de visualização única">`;

/** Some devices show no document inside a page: everybody can save it. */
const paper = (address: string, name: string) => html`
  <div class="paper-note">
    <p><b class="pdf">PDF</b> <bdi>${name || 'Documento'}</bdi></p>
    ${navigator.pdfViewerEnabled && html`<iframe src="${address}" title="Documento PDF"></iframe>`}
    <a class="btn quiet" href="${address}" download="${name || 'documento.pdf'}">${icon('download')}Salvar documento</a>
    <small>Some ao fechar — salve agora se precisar.</small>
  </div>`;

const BARS = 34;

const voice = (address: string) => html`
  <div class="voice-note">
    <button class="icon-btn filled" aria-label="Tocar nota de voz">${icon('play')}</button>
    <span class="bars" aria-hidden="true">${Array.from({ length: BARS }, () => html`<i></i>`)}</span>
    <span class="time">0:00</span>
    <small>Nota de voz · some ao fechar</small>
    <audio src="${address}"></audio>
  </div>`;

function startVoiceNote() {
  const sound = body.querySelector('audio') as HTMLAudioElement;
  const button = body.querySelector('.voice-note button') as HTMLElement;
  const time = body.querySelector('.time') as HTMLElement;
  const bars = [...body.querySelectorAll<HTMLElement>('.bars i')];
  for (const [i, bar] of bars.entries()) bar.style.height = `${22 + Math.round(58 * Math.abs(Math.sin(i * 1.7 + 0.6)))}%`;

  const draw = () => {
    const played = sound.duration ? sound.currentTime / sound.duration : 0;
    time.textContent = fmtDur(sound.currentTime * 1000);
    for (const [i, bar] of bars.entries()) bar.classList.toggle('played', played > 0 && i / BARS <= played);
    put(button, icon(sound.paused ? 'play' : 'pause'));
    button.ariaPressed = String(!sound.paused);
  };
  for (const event of ['timeupdate', 'play', 'pause']) sound.addEventListener(event, draw);
  sound.addEventListener('ended', () => {
    sound.currentTime = 0;
  });
  const play = () => void sound.play().catch(() => {}); // a browser may want a tap first: there is a button for it
  button.addEventListener('click', () => (sound.paused ? play() : sound.pause()));
  play();
}
