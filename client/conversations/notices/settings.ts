import { must } from '../../shell/dom/query';
import { put } from '../../shell/html';
import { state } from '../../shell/state';
import { withBusyButton } from '../../shell/ui/busy-button';
import { retryBlock } from '../../shell/ui/retry';
import { onSubmit } from '../../shell/ui/submit';
import { AVISOS, carregarAvisos, onAvisos, renderAvisos } from './choices';
import { cfgAlternarPush, cfgAtualizarPush } from './device';
import { atualizarSilencioUI, limparSilencio, salvarSilencio } from './quiet';
import markup from './settings.html';
import './settings.css';

/** Fills the settings' card of notices: the person's preferences, and whether this device takes pushes. */
export async function showNoticeSettings(card: HTMLElement) {
  if (!card.childElementCount) fillCard(card);
  void cfgAtualizarPush();
  if (AVISOS.carregado) {
    renderAvisos();
    showQuietForm();
  }
  await carregarAvisos(true);
  if (state.user && !AVISOS.carregado)
    must('#cfg-avisos-lista').replaceChildren(retryBlock('Seus avisos não chegaram agora.', () => showNoticeSettings(card)));
}

function fillCard(card: HTMLElement) {
  put(card, markup);
  onAvisos(showQuietForm);
  must('#cfg-push-btn', card).addEventListener('change', cfgAlternarPush);
  must('#cfg-silencio-limpar', card).addEventListener('click', ({ currentTarget }) =>
    withBusyButton(currentTarget as HTMLButtonElement, limparSilencio),
  );
  onSubmit(must('#cfg-silencio', card), salvarSilencio);
}

/** Only once the preferences are known: empty fields would say that there are no quiet hours. */
function showQuietForm() {
  must('#cfg-silencio').hidden = false;
  atualizarSilencioUI();
}
