import { linkEntrar, rotaAtualParaRetorno } from '../../shell/account/return';
import { onCity } from '../../shell/city';
import { $ } from '../../shell/dom/query';
import { element, html } from '../../shell/html';
import { onNavigation, runIsolated } from '../../shell/router';
import { onSession } from '../../shell/session';
import { state } from '../../shell/state';

const CLOSED = 'vorale_gd_closed';

/** What invites guests while they look around. Starts when it is known who is one. */
export function startGuests() {
  startDock();
  const fill = async () => {
    if (!state.user && state.view === 'plaza') await (await import('./showcase')).carregarVitrineVisitante();
  };
  onNavigation(fill);
  onCity(fill);
  runIsolated(fill);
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
    dock.hidden = !!state.user || sessionStorage.getItem(CLOSED) === '1' || ['entrar', 'flash'].includes(state.view);
    const route = rotaAtualParaRetorno();
    $('#gd-entrar', dock)?.setAttribute('href', linkEntrar(route));
    $('#gd-criar', dock)?.setAttribute('href', linkEntrar(route, '/cadastro'));
  };
  draw();
  onNavigation(draw);
  onSession(draw);
  $('#gd-close', dock)?.addEventListener('click', () => {
    sessionStorage.setItem(CLOSED, '1');
    draw();
  });
}
