import { showSignInHint } from '../../../shell/account/guest';
import { html, put } from '../../../shell/html';
import { api } from '../../../shell/request';
import { state } from '../../../shell/state';
import { startFiles } from '../media/files';
import { startVoice } from '../media/voice';
import { dm } from '../state';
import { prToggleDrawerOff, startDrawer } from './drawer';
import { field, prAtualizarEnviar } from './field';
import { log, outbox } from './messages';
import { part } from './view';

/** What people write often, by the short form on its button. */
const QUICK_REPLIES = {
  '📍 Cheguei!': 'Cheguei! Estou aguardando.',
  '🚗 A caminho': 'Estou a caminho.',
  '📦 Entrega chegou': 'Sua entrega chegou! 📦',
  '🚪 Na porta': 'Pode descer, estou na porta.',
  '⏳ Aguardando': 'Aguardando confirmação.',
  '✅ Pedido confirmado': 'Pedido confirmado! Em breve envio.',
};

/** How often the other person's page is told that somebody types, in milliseconds. */
const TYPING = 2500;

/** Wires all that is under the messages. */
export function startCompose() {
  startDrawer();
  startFiles();
  startVoice();
  startQuickReplies();
  if (innerWidth < 430) field.placeholder = 'Mensagem...';

  part('pr-compose').addEventListener('submit', (event) => {
    event.preventDefault();
    prEnviarTexto();
  });
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
    event.preventDefault();
    prEnviarTexto();
  });

  let told = 0;
  field.addEventListener('input', () => {
    prAtualizarEnviar();
    if (!dm.convId || !state.user || Date.now() - told < TYPING) return;
    told = Date.now();
    api(`/api/conversations/${dm.convId}/typing`, { method: 'POST', key: crypto.randomUUID() }).catch(() => {}); // nobody misses it
  });
}

/** Sends what stands in the field. The field is free at once; the text waits its turn and shows when the server has it. */
function prEnviarTexto() {
  if (!field.value.trim()) return;
  if (!state.user) return void showSignInHint();
  prToggleDrawerOff();
  outbox.send();
  prAtualizarEnviar();
  log.toEnd();
}

function startQuickReplies() {
  const panel = part('pr-quick-msgs');
  const opener = part('pr-quick-btn');
  const show = (shown: boolean) => {
    panel.hidden = !shown;
    opener.ariaExpanded = String(shown);
  };
  put(panel, html`${Object.keys(QUICK_REPLIES).map((label) => html`<button class="chip">${label}</button>`)}`);
  opener.addEventListener('click', () => show(!!panel.hidden));
  panel.addEventListener('click', ({ target }) => {
    const label = (target as Element).closest('button')?.textContent as keyof typeof QUICK_REPLIES | undefined;
    if (!label) return;
    field.value = QUICK_REPLIES[label];
    field.dispatchEvent(new Event('input', { bubbles: true }));
    field.focus();
    show(false);
  });
}
