import { advertLink } from '../../../common/routes';
import { prefersReducedMotion } from '../../shell/device/platform';
import { deviceStorage } from '../../shell/device/storage';
import { $, must } from '../../shell/dom/query';
import { element, html, put } from '../../shell/html';
import { get } from '../../shell/request';
import { icon } from '../../shell/ui/icon';
import type { MomentoPraca } from '../records';

const HIDDEN_KEY = 'vorale.praca.momento.oculto';
const TIP_MS = 9000;

let PRACA_MOMENTOS: MomentoPraca[] = [];
let pracaMomentoAtual = 0;
let pracaMomentoRelogio = 0;

/** Reads what the staff have on the air, unless somebody closed the tips on this device. */
async function loadTips() {
  if (PRACA_MOMENTOS.length || deviceStorage.get(HIDDEN_KEY) === '1') return;
  const reply = await get<{ momentos?: MomentoPraca[] }>('/api/praca/momentos').catch(() => null); // there are none, then
  PRACA_MOMENTOS = (reply?.momentos ?? []).filter(({ nome, oque }) => nome && oque);
}

const tipIcon = ({ ico }: MomentoPraca) => icon((ico || 'i-flash').replace(/^i-/, ''));

/** Names the first tip beside the greeting; a tap on it calls `open`. */
export async function offerTips(place: HTMLElement, open: () => unknown) {
  await loadTips();
  const [tip] = PRACA_MOMENTOS;
  if (!tip) return;
  const button = element(
    html`<button class="link cut" id="btn-momento" aria-haspopup="dialog">${tipIcon(tip)}<span class="only-read">Momento Voralê: </span>${tip.nome} <span class="meta">${tip.oque}</span></button>`,
  );
  button.addEventListener('click', open);
  place.before(button);
}

/** Shows the tips, one at a time. */
export async function initPracaMomento() {
  const box = must('#praca-momento');
  await loadTips();
  box.hidden = !PRACA_MOMENTOS.length;
  if (box.hidden) return;

  put(
    box,
    html`
      <header>
        <p class="meta">Momento Voralê</p>
        <div class="dots" role="group" aria-label="Escolher recurso apresentado">${PRACA_MOMENTOS.map(
          ({ nome }) => html`<button aria-label="Ver dica: ${nome}"></button>`,
        )}</div>
        <button class="icon-btn" aria-label="Ocultar as dicas por agora">${icon('x')}</button>
      </header>
      <div class="tip"></div>`,
  );
  for (const [i, dot] of box.querySelectorAll('.dots > button').entries()) {
    dot.addEventListener('click', () => {
      pracaMomentoDesenhar(i);
      pracaMomentoAgendar();
    });
  }
  must('.icon-btn', box).addEventListener('click', () => {
    must('#praca-hub-sheet .network a').focus({ preventScroll: true });
    box.hidden = true;
    stopRotation();
    deviceStorage.set(HIDDEN_KEY, '1');
    $('#btn-momento')?.remove();
  });
  // Nobody is interrupted while reading or choosing.
  box.addEventListener('pointerenter', stopRotation);
  box.addEventListener('pointerleave', pracaMomentoAgendar);
  box.addEventListener('focusin', stopRotation);
  box.addEventListener('focusout', ({ relatedTarget }) => box.contains(relatedTarget as Node | null) || pracaMomentoAgendar());
  pracaMomentoDesenhar(0);
  pracaMomentoAgendar();
}

/** Shows a tip by its number; past the last comes the first. */
function pracaMomentoDesenhar(index: number) {
  const count = PRACA_MOMENTOS.length;
  pracaMomentoAtual = (index + count) % count;
  const tip = PRACA_MOMENTOS[pracaMomentoAtual] as MomentoPraca;
  const { nome, oque, como, rota, cta } = tip;
  const href = advertLink(rota || '/');
  put(
    must('#praca-momento > .tip'),
    html`
      <p class="name">${tipIcon(tip)}${nome}</p>
      <p>${oque}</p>
      ${!!como?.length && html`<ol class="meta">${como.map((step) => html`<li>${step}</li>`)}</ol>`}
      ${href && html`<a class="link" href="${href}">${cta || `Abrir ${nome}`}</a>`}`,
  );
  for (const [i, dot] of document.querySelectorAll('#praca-momento .dots > button').entries())
    dot.ariaCurrent = i === pracaMomentoAtual ? 'true' : null;
}

const isOnScreen = () => !document.hidden && must('#praca-momento').checkVisibility();
const stopRotation = () => window.clearInterval(pracaMomentoRelogio);

/** Goes on to the next tip every few seconds, for those whom moving things don't disturb. */
function pracaMomentoAgendar() {
  stopRotation();
  if (prefersReducedMotion()) return;
  pracaMomentoRelogio = window.setInterval(() => isOnScreen() && pracaMomentoDesenhar(pracaMomentoAtual + 1), TIP_MS);
}
