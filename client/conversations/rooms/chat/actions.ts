import { MOTIVOS_DENUNCIA } from '../../../../common/rooms';
import { showSignInHint } from '../../../shell/account/guest';
import { $ } from '../../../shell/dom/query';
import { element, html } from '../../../shell/html';
import { api, failureText } from '../../../shell/request';
import { state } from '../../../shell/state';
import { chatCitar, chatIrPara } from '../../chat/replies';
import { salaAviso } from '../../format';
import { grupos } from '../state';
import { identidadePayload } from './identity';

/** What people do about a message, by the button's word. */
const acts: Record<string, (message: HTMLElement, button: HTMLElement) => unknown> = {
  reply: ({ dataset: { id, name = '' } }, button) =>
    chatCitar('grupo', Number(id), name, $('.text', button.closest('.said') as Element)?.textContent),
  report: (_, flag) => abrirDenuncia(flag),
  block: blockAuthor,
};

/** Wires what can be done about the messages in a box. */
export function ligarAcoesMensagens(box: HTMLElement) {
  box.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest('button');
    const message = button?.closest<HTMLElement>('.said');
    if (!button || !message) return;
    const { act = '', quote, reason } = button.dataset;
    if (quote) chatIrPara(`#${box.id} [data-id="${quote}"]`);
    else if (reason) void report(message, reason);
    else acts[act]?.(message, button);
  });
}

/** Opens the reasons for a report under a message, or closes them. */
export function abrirDenuncia(flag: HTMLElement) {
  const line = flag.closest('.acts') as HTMLElement;
  const open = line.nextElementSibling;
  if (open) return open.remove();
  const reasons = element(html`
    <div class="reasons" role="group" aria-label="Motivo da denúncia">
      ${Object.entries(MOTIVOS_DENUNCIA).map(([key, label]) => html`<button class="chip" data-reason="${key}">${label}</button>`)}
      <button class="icon-btn" data-act="close" aria-label="Fechar">✕</button>
    </div>`);
  line.after(reasons);
  reasons.scrollIntoView({ block: 'nearest' });
}

async function report(message: HTMLElement, reason: string) {
  $('.reasons', message)?.remove();
  const body = JSON.stringify({ messageId: Number(message.dataset.id), reason, ...identidadePayload() });
  try {
    const reply = await api(`/api/groups/${grupos.current?.group.id}/report`, { method: 'POST', body });
    if (reply.unauthorized) return void showSignInHint();
    $('[data-act="report"]', message)?.replaceWith(element(html`<span role="status">Denúncia enviada ✓</span>`));
  } catch (error) {
    salaAviso(failureText(error));
  }
}

async function blockAuthor({ dataset: { sub }, parentElement: box }: HTMLElement) {
  if (!state.user) return showSignInHint();
  const reply = await api('/api/blocks', { method: 'POST', body: JSON.stringify({ sub }) }).catch(() => null); // the messages stay: it did not work
  if (reply?.unauthorized) return showSignInHint();
  if (reply) for (const message of box?.querySelectorAll<HTMLElement>('.said') ?? []) if (message.dataset.sub === sub) message.remove();
}
