import { linkEntrar, rotaAtualParaRetorno } from '../../shell/account/return';
import { providerMark } from '../../shell/account/signin/providers';
import { tabStorage } from '../../shell/device/storage';
import { must } from '../../shell/dom/query';
import { element, html, put } from '../../shell/html';
import { onNavigation } from '../../shell/router';
import { onSession } from '../../shell/session';
import { state } from '../../shell/state';

const DOCK_CLOSED_KEY = 'vorale_gd_closed';

/** What invites guests while they look around. Starts when it is known who is one. */
export function startGuests() {
  startDock();
  const google = must<HTMLAnchorElement>('#guest-hero-google');
  put(google, html`${providerMark('google')}${google.textContent}`);
  const setReturnRoute = () => google.setAttribute('href', linkEntrar(rotaAtualParaRetorno(), '/auth/google/start'));
  setReturnRoute();
  onNavigation(setReturnRoute);
}

/** The bar at the end of wide screens, until they close it. */
function startDock() {
  const dock = element(html`
    <aside class="guest-dock" id="guest-dock" aria-label="Convite" hidden>
      <p class="grow"><b class="name">Voralê</b><span class="meta">Zazur, Rivir, Feira, Profissionais e Devu Vave grátis</span></p>
      <a class="btn quiet small" id="gd-entrar" href="/entrar">Entrar</a>
      <a class="btn small" id="gd-criar" href="/cadastro">Criar conta</a>
      <button class="icon-btn" id="gd-close" aria-label="Fechar barra">✕</button>
    </aside>`);
  document.body.append(dock);

  const draw = () => {
    dock.hidden = !!state.user || tabStorage.get(DOCK_CLOSED_KEY) === '1' || ['entrar', 'flash'].includes(state.view);
    const route = rotaAtualParaRetorno();
    must('#gd-entrar', dock).setAttribute('href', linkEntrar(route));
    must('#gd-criar', dock).setAttribute('href', linkEntrar(route, '/cadastro'));
  };
  draw();
  onNavigation(draw);
  onSession(draw);
  must('#gd-close', dock).addEventListener('click', () => {
    tabStorage.set(DOCK_CLOSED_KEY, '1');
    draw();
  });
}
