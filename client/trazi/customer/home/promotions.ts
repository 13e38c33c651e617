import { prefersReducedMotion } from '../../../shell/device/platform';
import { must } from '../../../shell/dom/query';
import { html, put } from '../../../shell/html';
import { navigateTo } from '../../../shell/router';
import { traziIrParaDestaques } from './stores';
import { view } from './view';

const SLIDE_MS = 5500;

const SLIDES = [
  { kicker: 'Comida e compras', title: 'Seu pedido favorito com entrega rápida!', emoji: '🍔', label: 'Pedir agora', action: 'destaques' },
  {
    kicker: 'Trazi corrida',
    title: 'Mais barato que concorrentes e 100% pro motorista',
    emoji: '🚗',
    label: 'Chamar corrida',
    action: 'corrida',
  },
  { kicker: 'Para comerciantes', title: 'Divulgue sua loja e venda na sua cidade', emoji: '🏪', label: 'Quero vender', action: 'parceiro' },
  {
    kicker: 'Datas comemorativas',
    title: 'Promoções dos comércios pertinho de você',
    emoji: '🎉',
    label: 'Ver promoções',
    action: 'destaques',
  },
];

const strip = must('#trazi-carrossel', view);

/** Starts the strip that shows one promotion after the other, and rests under the pointer and the focus. */
export function initTraziCarrossel() {
  put(
    strip,
    html`
      ${SLIDES.map(
        ({ kicker, title, emoji, label, action }) => html`
          <div class="slide">
            <span class="emoji" aria-hidden="true">${emoji}</span>
            <p class="grow"><span class="meta">${kicker}</span><span class="name">${title}</span></p>
            <button class="btn quiet small" data-action="${action}">${label}</button>
          </div>`,
      )}
      <div class="dots">${SLIDES.map((_, i) => html`<button data-slide="${i}" aria-label="Propaganda ${i + 1}"></button>`)}</div>`,
  );
  const slides = strip.querySelectorAll<HTMLElement>('.slide');
  const dots = strip.querySelectorAll<HTMLElement>('[data-slide]');
  let shown = 0;
  let timer = 0;

  function show(index: number) {
    shown = index % SLIDES.length;
    for (const [i, slide] of slides.entries()) slide.classList.toggle('shown', i === shown);
    for (const [i, dot] of dots.entries()) dot.ariaCurrent = i === shown ? 'true' : null;
  }
  const pause = () => window.clearInterval(timer);
  function run() {
    pause();
    if (prefersReducedMotion()) return;
    timer = window.setInterval(() => document.hidden || view.hidden || show(shown + 1), SLIDE_MS);
  }

  strip.addEventListener('click', ({ target }) => {
    const { slide, action } = (target as Element).closest('button')?.dataset ?? {};
    if (slide) {
      show(Number(slide));
      run();
    } else if (action) runAction(action);
  });
  strip.addEventListener('pointerenter', pause);
  strip.addEventListener('focusin', pause);
  strip.addEventListener('pointerleave', run);
  show(0);
  run();
}

function runAction(action: string) {
  if (action === 'corrida') return navigateTo('/corrida');
  if (action !== 'parceiro') return traziIrParaDestaques();
  const jobs = must<HTMLDetailsElement>('#trazi-jobs', view);
  jobs.open = true;
  jobs.scrollIntoView({ behavior: 'smooth', block: 'center' });
}
