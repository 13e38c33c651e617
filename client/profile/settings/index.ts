import { showNoticeSettings } from '../../conversations';
import { garantirScript } from '../../shell/boot/modules';
import { pwaMontarInstalar } from '../../shell/install';
import { type Route, runIsolated } from '../../shell/router';
import { retryBlock } from '../../shell/ui/retry';
import { carregarDistribuidor } from '../channels';
import { cfgPreencherConta } from './account';
import { cfgMarcarTema } from './appearance';
import { renderColunaConfig } from './column';
import { loadContact } from './contact';
import { carregarLimitesDiarios } from './limits';
import { showPrivacy } from './privacy';
import { part, view } from './view';
import './data';

view.addEventListener('click', ({ target }) => {
  const chip = (target as Element).closest<HTMLElement>('[data-card]');
  if (chip) part(chip.dataset.card ?? '').scrollIntoView({ behavior: 'smooth', block: 'start' });
});
pwaMontarInstalar();
renderColunaConfig();

/** Opens the settings. Each card loads by itself, so that a failure of one leaves the others. */
export async function showSettings({ signal }: Route) {
  cfgMarcarTema();
  for (const load of [cfgPreencherConta, showPrivacy, carregarLimitesDiarios, loadContact]) runIsolated(() => load(signal));
  runIsolated(() => carregarDistribuidor(part('cfg-distribuidor')));
  runIsolated(showDatingCard);
  await showNoticeSettings(part('cfg-notificacoes'));
}

/** The dating section has a script of its own, which brings its card. */
async function showDatingCard() {
  const card = part('cfg-vovovo');
  card.querySelector('.retry')?.remove();
  const loaded = await garantirScript('vovovo');
  if (loaded) await window.carregarFormVovovo?.();
  else card.replaceChildren(retryBlock('O cartão do Vovovo não carregou.', showDatingCard));
}
