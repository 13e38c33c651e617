import { must } from '../../shell/dom/query';
import { put } from '../../shell/html';
import { state } from '../../shell/state';
import { retryBlock } from '../../shell/ui/retry';
import { AVISOS, carregarAvisos, onAvisos, renderAvisos } from './choices';
import { cfgAlternarPush, cfgAtualizarPush } from './device';
import { atualizarSilencioUI, limparSilencio, salvarSilencio } from './quiet';
import markup from './settings.html';
import './settings.css';

const view = must('#view-config');
put(view, markup);
const quietForm = must('#cfg-silencio', view);

onAvisos(showQuietForm);
must('#cfg-push-btn', view).addEventListener('change', cfgAlternarPush);
must('#cfg-silencio-limpar', view).addEventListener('click', limparSilencio);
quietForm.addEventListener('submit', (event) => {
  event.preventDefault();
  void salvarSilencio();
});

/** Opens the settings, which so far hold the notice preferences. */
export async function showSettings() {
  void cfgAtualizarPush();
  if (AVISOS.carregado) {
    renderAvisos();
    showQuietForm();
  }
  await carregarAvisos(true);
  if (state.user && !AVISOS.carregado)
    must('#cfg-avisos-lista', view).replaceChildren(retryBlock('Seus avisos não chegaram agora.', showSettings));
}

/** Only once the preferences are known: saving the hours also sends the switched-off groups, and would reset them. */
function showQuietForm() {
  quietForm.hidden = false;
  atualizarSilencioUI();
}
