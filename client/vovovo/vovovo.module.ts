import { abrirVovovoApp, mudarAbaVovovo, vovovoPedirLogin } from './frame';
import { mostrarVovovoMatch } from './match';
import { carregarFormVovovo } from './profile/settings-card';
import { vovovoApp } from './state';
import { view } from './view';
import './profile';

view.addEventListener('click', ({ target }) => {
  const button = (target as Element).closest<HTMLElement>('[data-vovovo-tab], [data-vovovo-entrar]');
  if (button?.dataset.vovovoTab) mudarAbaVovovo(button.dataset.vovovoTab);
  else if (button) void vovovoPedirLogin();
});

// Loaded on demand; the router and other features call it through `window`.
const shared = { abrirVovovoApp, mudarAbaVovovo, mostrarVovovoMatch, vovovoPedirLogin, vovovoApp, carregarFormVovovo };
Object.assign(window, shared);

type Shared = Partial<typeof shared>;

declare global {
  interface Window extends Shared {}
}
