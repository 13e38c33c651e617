import { onSession } from '../shell/session';
import { state } from '../shell/state';
import { vovovoRever } from './deck/deck';
import './deck/swipe';
import { abrirVovovoApp, mudarAbaVovovo, vovovoLimparFiltros, vovovoPedirLogin } from './frame';
import { mostrarVovovoMatch } from './match';
import './people/grid';
import './people/lists';
import { vovovoFallbackImg } from './person';
import { iniciarVerificacaoVovovo } from './profile/selfie';
import { carregarFormVovovo } from './profile/settings-card';
import { forgetMember, vovovoApp } from './state';
import { view } from './view';
import './profile';

const actions: Record<string, () => unknown> = { entrar: vovovoPedirLogin, rever: vovovoRever, limpar: vovovoLimparFiltros };

// The buttons of the boxes that stand where there is nobody to show.
view.addEventListener('click', ({ target }) => {
  const { vovovoTab, vovovo = '' } = (target as Element).closest<HTMLElement>('[data-vovovo-tab], [data-vovovo]')?.dataset ?? {};
  if (vovovoTab) mudarAbaVovovo(vovovoTab);
  else actions[vovovo]?.();
});

let member = state.user?.sub;
onSession((user) => {
  if (user?.sub === member) return;
  member = user?.sub;
  forgetMember();
  if (state.view === 'vovovo') void abrirVovovoApp();
});

// Loaded on demand; the router and other features call it through `window`.
const shared = {
  abrirVovovoApp,
  carregarFormVovovo,
  iniciarVerificacaoVovovo,
  mudarAbaVovovo,
  mostrarVovovoMatch,
  vovovoApp,
  vovovoAbrirPerfil: () => mudarAbaVovovo('perfil'),
  vovovoFallbackImg,
  vovovoLimparFiltros,
  vovovoPedirLogin,
  locateToEntrar: vovovoPedirLogin,
  vovovoRever,
};
Object.assign(window, shared);

type Shared = Partial<typeof shared>;

declare global {
  interface Window extends Shared {}
}
