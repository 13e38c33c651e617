import { $ } from '../../shell/dom/query';
import { put } from '../../shell/html';
import { carregarAvisos, onAvisos } from './choices';
import { cfgAlternarPush, cfgAtualizarPush } from './device';
import { atualizarSilencioUI, limparSilencio, salvarSilencio } from './quiet';
import view from './settings.html';
import './settings.css';

put($('#view-config') as HTMLElement, view);
onAvisos(atualizarSilencioUI);

$('#cfg-push-btn')?.addEventListener('change', cfgAlternarPush);
$('#cfg-silencio-limpar')?.addEventListener('click', limparSilencio);
$('#cfg-silencio')?.addEventListener('submit', (event) => {
  event.preventDefault();
  void salvarSilencio();
});

/** Opens the settings: so far, what the person wants to be told and when. */
export async function showSettings() {
  void cfgAtualizarPush();
  await carregarAvisos(true);
}
