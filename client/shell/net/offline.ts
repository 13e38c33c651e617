import { agreeToReload } from '../boot/updates';
import { element, html } from '../html';
import { api, onReachability } from '../request';
import { showBar } from '../toast';

/** Says so while the server cannot be reached, and tries until it can. */
export function startOffline() {
  let old: boolean | undefined; // whether the page began with what this device had kept
  let hide = () => {};
  let tries = 0;
  const tryAgain = () => api('/api/session').catch(() => {});
  onReachability((reachable) => {
    old ??= !reachable;
    hide();
    window.clearInterval(tries);
    if (!reachable) {
      hide = showBar(element(html`<p class="toast" role="status">Sem conexão</p>`));
      tries = window.setInterval(tryAgain, 5000);
    } else if (old) {
      if (!navigator.userActivation.hasBeenActive) return location.reload();
      const bar = element(html`<p class="toast" role="status">A conexão voltou. <button>Atualizar</button></p>`);
      bar.querySelector('button')?.addEventListener('click', async () => (await agreeToReload()) && location.reload());
      hide = showBar(bar);
    }
  });
  addEventListener('online', tryAgain);
  addEventListener('offline', tryAgain);
}
