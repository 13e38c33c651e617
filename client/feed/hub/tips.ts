import { advertLink } from '../../../common/routes';
import { $ } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import { api } from '../../shell/request';
import { icon } from '../../shell/ui/icon';
import type { MomentoPraca } from '../records';

const CLOSED = 'vorale.praca.momento.oculto';
const EACH = 9000;
const calm = matchMedia('(prefers-reduced-motion: reduce)');

let PRACA_MOMENTOS: MomentoPraca[] = [];
let pracaMomentoAtual = 0;
let pracaMomentoRelogio = 0;

/** Shows the tips, one at a time, unless somebody closed them on this device. */
export async function initPracaMomento() {
  const box = $('#praca-momento') as HTMLElement;
  if (localStorage.getItem(CLOSED) === '1') return;
  box.hidden = false; // its room, so that the doors stay where they are
  const reply = await api<{ momentos?: MomentoPraca[] }>('/api/praca/momentos').catch(() => null);
  PRACA_MOMENTOS = (reply?.momentos ?? []).filter(({ nome, oque }) => nome && oque);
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
  $('.icon-btn', box)?.addEventListener('click', () => {
    box.hidden = true;
    pause();
    localStorage.setItem(CLOSED, '1');
  });
  // Nobody is interrupted while reading or choosing.
  box.addEventListener('pointerenter', pause);
  box.addEventListener('pointerleave', pracaMomentoAgendar);
  box.addEventListener('focusin', pause);
  box.addEventListener('focusout', ({ relatedTarget }) => box.contains(relatedTarget as Node | null) || pracaMomentoAgendar());
  pracaMomentoDesenhar(0);
  pracaMomentoAgendar();
}

/** Shows a tip by its number; past the last comes the first. */
function pracaMomentoDesenhar(index: number) {
  const count = PRACA_MOMENTOS.length;
  pracaMomentoAtual = (index + count) % count;
  const { nome, oque, como, rota, cta, ico } = PRACA_MOMENTOS[pracaMomentoAtual] as MomentoPraca;
  const href = advertLink(rota || '/');
  put(
    $('#praca-momento > .tip') as HTMLElement,
    html`
      <p class="name">${icon((ico || 'i-flash').replace(/^i-/, ''))}${nome}</p>
      <p>${oque}</p>
      ${como?.length && html`<ol class="meta">${como.map((step) => html`<li>${step}</li>`)}</ol>`}
      ${href && html`<a class="link" href="${href}">${cta || `Abrir ${nome}`}</a>`}`,
  );
  for (const [i, dot] of document.querySelectorAll('#praca-momento .dots > button').entries())
    dot.ariaCurrent = i === pracaMomentoAtual ? 'true' : null;
}

const pause = () => window.clearInterval(pracaMomentoRelogio);

/** Goes on to the next tip every few seconds, for those whom moving things don't disturb. */
function pracaMomentoAgendar() {
  pause();
  if (calm.matches) return;
  pracaMomentoRelogio = window.setInterval(() => document.hidden || pracaMomentoDesenhar(pracaMomentoAtual + 1), EACH);
}
