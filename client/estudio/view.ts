import { openLayer } from '../shell/dom/layers';
import { must } from '../shell/dom/query';
import { html, put } from '../shell/html';
import view from './view.html';
import './view.css';

const EMBED_URL = '/estudio/?embed=1';
let isDrawn = false;

/** The studio is a page of its own, shown in a frame where this server has it. */
export async function showStudio() {
  if (isDrawn) return;
  isDrawn = true;
  put(must('#view-estudio'), view);
  startFullScreen(must('#estudioTelaCheia'), must('#estudioQuadro'));
  const isAvailable = await fetch(EMBED_URL, { method: 'HEAD' }).then(
    ({ ok }) => ok,
    () => null,
  );
  if (isAvailable) {
    must('#estudioFrame').setAttribute('src', EMBED_URL);
  } else {
    for (const button of document.querySelectorAll('#view-estudio .view-head .btn')) button.remove(); // nothing to enlarge
    put(must('#estudioQuadro'), isAvailable === null ? unreachable : missing);
  }
}

const toVideos = html`<a class="btn" href="/flash">Ir para o Rivir ⚡</a>`;

const missing = html`
  <div class="empty">
    <h2>Estúdio multicâmera em breve</h2>
    <p>O módulo de gravação multicâmera está desativado neste servidor no momento. Você pode gravar e publicar vídeos normalmente no <b>Rivir</b>!</p>
    ${toVideos}
  </div>`;

const unreachable = html`
  <div class="empty">
    <h2>Estúdio indisponível agora</h2>
    <p>Não foi possível conectar ao módulo de gravação multicâmera.</p>
    ${toVideos}
  </div>`;

/** On the body while the frame fills the window, where the browser refuses full screen. */
const FILLS_WINDOW_CLASS = 'estudio-cheio';

const FULL_SCREEN_WAIT_MS = 350;

function startFullScreen(button: HTMLElement, box: HTMLElement) {
  const draw = () => {
    const full = !!document.fullscreenElement || document.body.classList.contains(FILLS_WINDOW_CLASS);
    button.ariaPressed = String(full);
    button.textContent = full ? 'Sair da tela cheia' : 'Tela cheia';
  };
  const fillWindow = (fill: boolean) => {
    document.body.classList.toggle(FILLS_WINDOW_CLASS, fill);
    draw();
  };
  let leaveLayer = () => {};
  document.addEventListener('fullscreenchange', draw);
  button.addEventListener('click', () => {
    if (document.fullscreenElement) {
      document.exitFullscreen().catch(() => {}); // the browser has left it by itself
    } else if (document.body.classList.contains(FILLS_WINDOW_CLASS)) {
      fillWindow(false);
      leaveLayer();
    } else {
      box.requestFullscreen?.().catch(() => {}); // refused: the frame fills the window instead
      // Some browsers never answer, so the outcome is checked after a moment.
      window.setTimeout(() => {
        if (document.fullscreenElement || !box.checkVisibility()) return;
        fillWindow(true);
        leaveLayer = openLayer(() => fillWindow(false));
      }, FULL_SCREEN_WAIT_MS);
    }
  });
}
