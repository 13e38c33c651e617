import { showNoticeSettings } from '../../conversations';
import { must } from '../../shell/dom/query';
import { put } from '../../shell/html';
import { runIsolated } from '../../shell/router';
import { carregarDistribuidor } from '../channels';
import markup from './settings.html';
import './settings.css';

const view = must('#view-config');
put(view, markup);

/** Opens the settings. Each card loads by itself, so that a failure of one leaves the others. */
export async function showSettings() {
  runIsolated(() => carregarDistribuidor(must('#cfg-distribuidor', view)));
  await showNoticeSettings(must('#cfg-notificacoes', view));
}
