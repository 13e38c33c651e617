import { must } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import { api, del, isUnauthorized, post, RequestFailure, refusalText } from '../../shell/request';
import { confirmarAcao } from '../../shell/sheet';
import { avisoRapido } from '../../shell/toast';
import { withBusyButton } from '../../shell/ui/busy-button';
import { onSubmit } from '../../shell/ui/submit';
import markup from './channels.html';
import './channels.css';

/** Loads and draws the card again. */
type Reload = () => Promise<unknown>;

const READING_TIME_MS = 4000;

const report = (otherwise: string) => (error: unknown) => avisoRapido(refusalText(error, otherwise), READING_TIME_MS);

/** Wires the card, the first time that it is shown. */
export function initDistribuidor(card: HTMLElement, reload: Reload) {
  if (card.firstElementChild) return;
  put(card, markup);
  card.setAttribute('aria-labelledby', 'cfg-distribuidor-titulo');

  onSubmit(
    must('#dist-conectar', card),
    () => distConectar(card, reload),
    (error) => {
      if (isUnauthorized(error)) avisoRapido('Entre na Voralê para conectar um canal.');
      else report('Não foi possível conectar agora.')(error);
    },
  );
  card.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLButtonElement>('[data-acao], [data-revisao]');
    const id = button?.closest<HTMLElement>('[data-fonte], [data-post]')?.dataset;
    const { acao, revisao } = button?.dataset ?? {};
    if (button && acao) void distAcaoFonte(button, `${id?.fonte}`, acao, reload);
    if (button && revisao) void reviewPost(button, `${id?.post}`, revisao, reload);
  });
  card.addEventListener('change', ({ target }) => {
    const channel = (target as Element).closest<HTMLElement>('[data-fonte]');
    if (channel) void distSalvarConfig(`${channel.dataset.fonte}`, target as HTMLInputElement, reload);
  });
}

async function distConectar(card: HTMLElement, reload: Reload) {
  const field = must<HTMLInputElement>('#dist-canal', card);
  const canal = field.value.trim();
  if (!canal) {
    avisoRapido('Informe o @username ou o link do canal.');
    return field.focus();
  }
  const { bot, codigo } = await post<{ bot: string; codigo: string }>('/api/distribuidor/sources/connect', { canal });
  const steps = must('#dist-passos', card);
  put(
    steps,
    html`
      <div>
        <p><b>Falta só confirmar.</b> Adicione ${bot ? `@${bot}` : 'o bot'} como administrador do canal e publique o código abaixo como mensagem:</p>
        <b class="code">${codigo}</b>
        <p class="meta">Assim que o Voralê receber o código, o canal começa a sincronizar. Depois você pode apagar a mensagem do código no Telegram.</p>
      </div>`,
  );
  steps.hidden = false;
  field.value = '';
  await reload();
}

const DONE: Record<string, string> = { pause: 'Canal pausado.', resume: 'Canal retomado.', disconnect: 'Canal desconectado.' };

async function distAcaoFonte(button: HTMLButtonElement, id: string, action: string, reload: Reload) {
  if (action === 'atualizar') {
    await withBusyButton(button, reload);
    if (button.isConnected) avisoRapido('O código ainda não chegou até nós. Espere um instante e toque de novo.', READING_TIME_MS);
    return;
  }
  const desc = 'As publicações já distribuídas continuam na Zazur. Só novas publicações deixam de chegar.';
  if (action === 'disconnect' && !(await confirmarAcao('Desconectar este canal?', 'Desconectar', { desc, cancelar: 'Voltar' }))) return;
  const change = async () => {
    const path = `/api/distribuidor/sources/${id}/${action}`;
    await (action === 'disconnect' ? del(path) : post(path));
    avisoRapido(DONE[action] ?? '');
    await reload();
  };
  await withBusyButton(button, change, report('Não foi possível concluir agora.'));
}

/** Saves a choice of what is taken from a channel. What could not be saved goes back to what the server keeps. */
async function distSalvarConfig(id: string, { name, type, checked, value, ownerDocument }: HTMLInputElement, reload: Reload) {
  const config = { [name]: type === 'checkbox' ? checked : value };
  try {
    const reply = await api(`/api/distribuidor/sources/${id}/settings`, { method: 'PATCH', body: JSON.stringify(config) });
    if (reply.unauthorized) throw new RequestFailure('Entre na sua conta para continuar.', { error: true }, 401);
    avisoRapido('Preferências salvas.');
  } catch (error) {
    report('Não foi possível salvar.')(error);
    must('#dist-fontes', ownerDocument).replaceChildren(); // or equal markup would leave the controls as they are
    await reload();
  }
}

async function reviewPost(button: HTMLButtonElement, id: string, decision: string, reload: Reload) {
  const decide = async () => {
    await post(`/api/distribuidor/posts/${id}/${decision}`);
    avisoRapido(decision === 'approve' ? 'Publicado na Zazur.' : 'Publicação recusada.');
    await reload();
  };
  await withBusyButton(button, decide, report('Não foi possível agora.'));
}
