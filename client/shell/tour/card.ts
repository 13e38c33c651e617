import { must } from '../dom/query';
import { element, html, put } from '../html';
import { showSheet } from '../sheet';
import { icon } from '../ui/icon';
import { marcar, tourOf } from './seen';
import { type Step, TOURS, type Tour } from './tours';
import './tour.css';

const KICKS = ['Para que serve', 'O que dá para fazer', 'Como começar'];

let aberto: { app: string; card: HTMLDialogElement } | undefined;

/** Closes the open tour. Whoever ends it, however early, has seen it; going back only puts it off. */
export function fechar(marcarVisto = true) {
  if (!aberto?.card.open) return;
  aberto.card.close();
  if (marcarVisto) marcar(aberto.app);
}

/** Opens a tour over the page, seen or not, unless one is open. */
export function abrir(app: string, logado: boolean) {
  const tour = TOURS[app];
  if (!tour || aberto?.card.open) return;
  const card = element<HTMLDialogElement>(frame(tour));
  aberto = { app, card };
  const last = tour.steps.length - 1;
  let passo = -1;

  function irPara(step: number) {
    const next = Math.min(Math.max(step, 0), last);
    if (next === passo) return;
    passo = next;
    put(must('.body', card), stepView(tour?.steps[passo] as Step, KICKS[passo] as string, logado));
    must('.counter', card).textContent = `${passo + 1} de ${last + 1}`;
    must('[role="progressbar"]', card).ariaValueNow = String(passo + 1);
    must('[role="progressbar"]', card).style.setProperty('--done', String((passo + 1) / (last + 1)));
    for (const [i, dot] of card.querySelectorAll('[data-step]').entries()) dot.ariaCurrent = i === passo ? 'step' : null;
    // They keep their room: a second tap on "Próximo" must not land on "Voltar".
    must('[data-back]', card).classList.toggle('invisible', passo === 0);
    for (const button of card.querySelectorAll('[data-next], [data-skip]')) button.classList.toggle('invisible', passo === last);
    const focused = document.activeElement;
    if (!card.contains(focused) || !focused || !isVisible(focused)) card.focus(); // its button has gone with the step
  }

  card.addEventListener('click', ({ target }) => {
    const control = target === card ? card : (target as Element).closest<HTMLElement>('button, a');
    if (!control) return;
    const { next, back, step, tip } = control.dataset;
    if (next !== undefined) return irPara(passo + 1);
    if (back !== undefined) return irPara(passo - 1);
    if (step) return irPara(Number(step));
    if (tip) return showTip(control, tip);
    // A link leads on by itself, and no second tour waits where it leads.
    const nextTour = tourOf(control.getAttribute('href') ?? '');
    if (nextTour) marcar(nextTour);
    fechar();
  });

  card.addEventListener('keydown', (event) => {
    const { key, shiftKey } = event;
    if (key === 'Escape') fechar();
    else if (key === 'ArrowRight') irPara(passo + 1);
    else if (key === 'ArrowLeft') irPara(passo - 1);
    else if (key !== 'Tab' || !wrapFocus(card, shiftKey)) return;
    event.preventDefault();
  });

  card.addEventListener('close', () => {
    document.body.classList.toggle('tour-aberto', !!aberto?.card.open);
    window.setTimeout(() => card.remove(), 300); // it slides away first
  });

  irPara(0);
  document.body.append(card);
  document.body.classList.add('tour-aberto');
  showSheet(card);
  // Nobody asked for it: a ring around its first button would look like an invitation to close it.
  const first = must('button', card);
  first.blur();
  first.focus({ focusVisible: false } as FocusOptions);
}

const isVisible = (control: Element) => control.checkVisibility({ visibilityProperty: true });

/** Moves the focus from one end of the card to the other; false where it has not reached an end. */
function wrapFocus(card: HTMLElement, backwards: boolean) {
  const controls = [...card.querySelectorAll<HTMLElement>('button, a')].filter(isVisible);
  const [first, last] = [controls[0], controls.at(-1)];
  const ends = backwards ? [first, card] : [last];
  if (!ends.includes(document.activeElement as HTMLElement)) return false;
  (backwards ? last : first)?.focus();
  return true;
}

function showTip(pressed: HTMLElement, tip: string) {
  const step = pressed.closest('.body') as HTMLElement;
  for (const button of step.querySelectorAll('[data-tip]')) button.ariaPressed = String(button === pressed);
  put(must('[role="status"]', step), html`<p>${tip}</p>`);
}

// The browser's own ways to close it would not say whether it was Escape or a step back.
const frame = ({ name, icon: symbol, area, steps }: Tour) => html`
  <dialog class="sheet" id="tour" data-area="${area}" closedby="none" tabindex="-1" aria-labelledby="tour-title">
    <div class="card">
      <div role="progressbar" aria-label="Passos do tour" aria-valuemin="1" aria-valuemax="${steps.length}"></div>
      <header>
        <span class="sign">${icon(symbol)}</span>
        <p class="grow"><b class="name">${name}</b><span class="meta">Tour de boas-vindas</span></p>
        <span class="counter meta"></span>
        <button class="icon-btn" aria-label="Fechar o tour">${icon('x')}</button>
      </header>
      <div class="body" aria-live="polite"></div>
      <footer>
        <button class="link" data-skip>Pular tour</button>
        <p class="dots">${steps.map((_, i) => html`<button data-step="${i}" aria-label="Ir para o passo ${i + 1}"></button>`)}</p>
        <button class="btn quiet" data-back>Voltar</button>
        <button class="btn" data-next>Próximo</button>
      </footer>
    </div>
  </dialog>`;

const stepView = ({ title, text, example, features }: Step, kick: string, logado: boolean) => html`
  <p class="kick">${kick}</p>
  <h2 class="warm" id="tour-title">${title}</h2>
  ${text && html`<p>${text}</p>`}
  ${example && html`<blockquote class="bubble">${example}</blockquote>`}
  ${features && featureButtons(Object.entries(features))}
  ${!example && !features && ending(logado)}`;

const featureButtons = (features: [label: string, tip: string][]) => html`
  <div class="buttons" role="group" aria-label="Funcionalidades do app">
    ${features.map(([label, tip], i) => html`<button class="chip" data-tip="${tip}" aria-pressed="${i === 0}">${label}</button>`)}
  </div>
  <div role="status"><p>${features[0]?.[1]}</p></div>`;

const ending = (logado: boolean) => html`
  <div class="ending">
    ${logado ? html`<button class="btn wide">Começar a usar</button>` : html`<a class="btn wide" href="/cadastro">Criar minha conta</a>`}
    <p class="meta">${logado ? 'Sua conta já está pronta.' : 'Leva menos de um minuto.'}</p>
    <p class="meta">ou termine o tour em <a class="link" href="/">Zazur</a> · <a class="link" href="/flash">Rivir</a></p>
  </div>`;
