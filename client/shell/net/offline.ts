import { confirmReload } from '../boot/reload';
import { must } from '../dom/query';
import { element, html } from '../html';
import { get, onReachability } from '../request';
import { showBar } from '../toast';
import { latest } from './latest';
import { retryMissedPictures } from './missed-pictures';
import { poll } from './poll';

const RETRY_MS = 5000;

/** Any reply updates the reachability; a failure has nothing to add. */
const checkConnection = () => get('/api/session').catch(() => {});

/** Shows a bar while the server cannot be reached, and retries until it can. */
export function startOffline() {
  const nextChange = latest();
  let startedFromCache: boolean | undefined;
  onReachability((reachable) => {
    startedFromCache ??= !reachable;
    const signal = nextChange();
    const show = (bar: HTMLElement) => signal.addEventListener('abort', showBar(bar));
    if (!reachable) {
      show(element(html`<p class="toast" role="status">Sem conexão</p>`));
      poll(checkConnection, { everyMs: RETRY_MS, signal, immediate: false });
    } else if (startedFromCache) {
      if (!navigator.userActivation.hasBeenActive) return location.reload();
      const bar = element(html`<p class="toast" role="status">A conexão voltou. <button>Atualizar</button></p>`);
      must('button', bar).addEventListener('click', async () => (await confirmReload()) && location.reload());
      show(bar);
    }
  });
  addEventListener('offline', checkConnection);
  retryMissedPictures();
}
