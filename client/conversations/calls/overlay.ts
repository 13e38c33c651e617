import { openLayer } from '../../shell/dom/layers';
import { element, html, put, safeAddress } from '../../shell/html';
import { firstLetter } from '../../shell/ui/avatar';
import { icon } from '../../shell/ui/icon';
import './overlay.css';

/** What a call's screen offers to do. */
export interface Botao {
  texto: string;
  icone: string;
  estilo: 'atender' | 'recusar' | 'discreto';
  id?: string;
  /** For what is on or off. */
  pressed?: boolean;
  acao(): unknown;
}

interface Tela {
  titulo: string;
  sub: string;
  botoes: Botao[];
  nome?: string;
  picture?: string | null;
  pulsando?: boolean;
  /** A call that came to nothing: it can be closed, and the title stands above, too. */
  alerta?: boolean;
}

let screen: HTMLDialogElement | undefined;
let timer = 0;

const part = (name: string) => screen?.querySelector(`#voz-${name}`) as HTMLElement;

export const overlayAberto = () => !!screen?.open;

function makeScreen() {
  const made = element<HTMLDialogElement>(html`
    <dialog id="voz-overlay" aria-labelledby="voz-title" aria-describedby="voz-sub" tabindex="-1" autofocus>
      <p id="voz-badge"></p>
      <div id="voz-avatar"></div>
      <h2 class="warm" id="voz-title"></h2>
      <p id="voz-sub"></p>
      <p id="voz-aviso" role="status"></p>
      <div id="voz-actions"></div>
    </dialog>`);
  made.addEventListener('cancel', (event) => {
    event.preventDefault();
    if (made.classList.contains('alerting')) closeCard();
  });
  document.body.append(made);
  return made;
}

/** The last button of a card closes it. */
const closeCard = () => [...part('actions').querySelectorAll('button')].at(-1)?.click();

/** Shows a call over whatever the person is doing. */
export function mostrarOverlay({ titulo, sub, botoes, nome, picture, pulsando = false, alerta = false }: Tela) {
  screen ??= makeScreen();
  screen.classList.toggle('alerting', alerta);
  // Escape must neither end a call nor hide it.
  screen.setAttribute('closedby', alerta ? 'closerequest' : 'none');
  part('badge').textContent = alerta ? titulo : 'Devu Vave · Chamada de voz';
  put(part('title'), html`<bdi>${titulo}</bdi>`);
  put(part('sub'), html`${sub}`);
  drawFace(nome, picture);
  part('avatar').classList.toggle('ringing', pulsando);
  drawButtons(botoes);
  if (!screen.open) {
    screen.showModal();
    holdBack();
  }
  // Whoever is typing while it rings must not answer by it, so no button has the focus.
  screen.focus();
  window.clearInterval(timer);
}

function drawFace(name = '', picture: string | null = null) {
  const letter = name && firstLetter(name.trim());
  put(part('avatar'), picture && safeAddress(picture) ? html`<img src="${picture}" alt="">` : html`${letter || icon('phone')}`);
}

export function drawButtons(buttons: Botao[]) {
  const focused = document.activeElement?.id;
  put(
    part('actions'),
    html`${buttons.map(({ texto, icone, estilo }) => html`<button class="${estilo}"><span class="disc">${icon(icone)}</span>${texto}</button>`)}`,
  );
  for (const [i, button] of part('actions').querySelectorAll('button').entries()) {
    const { id, pressed } = buttons[i] ?? {};
    if (id) button.id = id;
    if (pressed !== undefined) button.ariaPressed = String(pressed);
    button.addEventListener('click', () => buttons[i]?.acao());
  }
  if (focused) document.getElementById(focused)?.focus();
}

/** Counts the time of a call from now on, in place of the line under the name. */
export function contarTempo() {
  const start = Date.now();
  window.clearInterval(timer);
  timer = window.setInterval(() => {
    const seconds = Math.round((Date.now() - start) / 1000);
    part('sub').textContent = [seconds / 60, seconds % 60].map((part) => String(Math.floor(part)).padStart(2, '0')).join(':');
  }, 1000);
}

export function esconderOverlay() {
  window.clearInterval(timer);
  screen?.close();
  freeBack?.();
  freeBack = undefined;
}

let freeBack: (() => void) | undefined;

/** Going back closes a card. A call stays: its sound would go on without a way to end it. */
function holdBack() {
  freeBack = openLayer(() => {
    freeBack = undefined;
    if (screen?.classList.contains('alerting')) closeCard();
    else window.setTimeout(() => overlayAberto() && !freeBack && holdBack());
  });
}
