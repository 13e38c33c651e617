import { openLayer } from '../shell/dom/layers';
import { $ } from '../shell/dom/query';
import { html, put } from '../shell/html';
import view from './view.html';
import './view.css';

const PAGE = '/estudio/?embed=1';
let asked = false;

/** The studio is a page of its own, shown in a frame where this server has it. */
export async function showStudio() {
  if (asked) return;
  asked = true;
  put($('#view-estudio') as HTMLElement, view);
  startFullScreen($('#estudioTelaCheia') as HTMLElement, $('#estudioQuadro') as HTMLElement);
  const there = await fetch(PAGE, { method: 'HEAD' }).then(
    ({ ok }) => ok,
    () => null,
  );
  if (there) {
    $('#estudioFrame')?.setAttribute('src', PAGE);
  } else {
    for (const button of document.querySelectorAll('#view-estudio .view-head .btn')) button.remove(); // nothing to enlarge
    put($('#estudioQuadro') as HTMLElement, there === null ? unreachable : missing);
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

/** A mark on the page's body where the browser has no full screen for us. */
const FILLS_WINDOW = 'estudio-cheio';

function startFullScreen(button: HTMLElement, box: HTMLElement) {
  const draw = () => {
    const full = !!document.fullscreenElement || document.body.classList.contains(FILLS_WINDOW);
    button.ariaPressed = String(full);
    button.textContent = full ? 'Sair da tela cheia' : 'Tela cheia';
  };
  const fillWindow = (fill: boolean) => {
    document.body.classList.toggle(FILLS_WINDOW, fill);
    draw();
  };
  let closed = () => {};
  document.addEventListener('fullscreenchange', draw);
  button.addEventListener('click', () => {
    if (document.fullscreenElement) {
      document.exitFullscreen().catch(() => {}); // the browser has left it by itself
    } else if (document.body.classList.contains(FILLS_WINDOW)) {
      fillWindow(false);
      closed();
    } else {
      box.requestFullscreen?.().catch(() => {}); // refused: the frame fills the window instead
      // Some browsers never answer, so the outcome is looked at.
      window.setTimeout(() => {
        if (document.fullscreenElement || !box.checkVisibility()) return;
        fillWindow(true);
        closed = openLayer(() => fillWindow(false));
      }, 350);
    }
  });
}
