import { get } from '../../shell/request';
import { state } from '../../shell/state';
import { withBusyButton } from '../../shell/ui/busy-button';
import { retryBlock } from '../../shell/ui/retry';
import { onSubmit } from '../../shell/ui/submit';
import type { TrEstado } from '../records';
import { trRenderConectores } from './connectors';
import { openNetwork, trRemoverCredencial, trRenderAuth, trSalvarCredencial, trTestarCredencial } from './credentials';
import { disconnect, reconnect, trConectar, trRenderDestinos } from './destinations';
import { removeSource, synchronise, trConectarFonte, trDescobrirFonte, trRenderFontes } from './feeds';
import { trReenviar, trRenderHistorico } from './history';
import { trAgendarPlano, trPlanejar } from './plan';
import { chooseMedia, describeOptions, restoreDraft, trEnviar, trLimparMidia } from './publish';
import { inView, problem, showChannelMessage, showFeedMessage, TR, TR_AUTH, trAuthMensagem, trRedesAuth, trStatus, view } from './state';

/** Loads and draws the whole channel. */
export async function carregarTranspor() {
  if (!state.user) return;
  restoreDraft();
  const returned = readLoginReturn();
  try {
    const reply = await get<TrEstado & { unauthorized?: true }>('/api/transposicao');
    if (reply.unauthorized) return trStatus('erro', 'Entre para usar o Canal de Transposição de Conteúdos.');
    TR.estado = reply;
    trRenderAuth();
    trRenderDestinos();
    trRenderFontes();
    trRenderConectores();
    trRenderHistorico();
    if (returned) reportLogin(returned);
    await trPlanejar();
  } catch (error) {
    console.warn('[transpor]', error);
    const failure = 'Não foi possível carregar o Canal agora.';
    if (TR.estado)
      trStatus('erro', failure); // what was drawn before stays
    else {
      inView('#tr-destinos').replaceChildren(retryBlock(failure, carregarTranspor));
      inView('#tr-historico').textContent = '';
    }
  }
}

interface LoginReturn {
  ok: boolean;
  rede: string;
  motivo: string;
}

/** How a network's own login ended, which stands in the address once. */
function readLoginReturn(): LoginReturn | undefined {
  const url = new URL(location.href);
  const { searchParams: query } = url;
  const outcome = query.get('conexao');
  if (outcome === null) return undefined;
  const returned = { ok: outcome === 'ok', rede: query.get('rede') ?? '', motivo: query.get('motivo') ?? '' };
  for (const name of ['conexao', 'rede', 'motivo']) query.delete(name);
  history.replaceState(history.state, '', url);
  if (returned.ok) TR_AUTH.rede = returned.rede;
  return returned;
}

/** Anybody can write the address: none of its words is shown but a network's name, and a success counts only where the credential is there. */
function reportLogin({ ok, rede, motivo }: LoginReturn) {
  if (!trRedesAuth().some(({ tipo }) => tipo === rede)) return;
  const isStored = TR.estado?.credenciais.some(({ plataforma }) => plataforma === rede);
  if (ok && isStored) trAuthMensagem('ok', `Conta ${rede} autorizada. Confira o teste abaixo.`);
  else if (motivo === 'sem_app') {
    trAuthMensagem('erro', `O login oficial de ${rede} ainda não foi habilitado nesta instalação — use o token enquanto isso.`);
  } else if (motivo === 'cancelado') trAuthMensagem('erro', 'Autorização cancelada na rede.');
  else if (motivo === 'sessao') trAuthMensagem('erro', 'Entre na sua conta para concluir a autorização.');
  else trAuthMensagem('erro', `Não foi possível autorizar ${rede}: a rede não confirmou o login`);
  inView<HTMLDetailsElement>('#tr-auth').open = true;
  inView('#tr-auth').scrollIntoView({ block: 'start' });
}

/** What the buttons in the lists do, by their data attribute. Each gives whether the channel is to be loaded again. */
const actions: Record<string, (value: string) => boolean | Promise<boolean>> = {
  authRede: openNetwork,
  authVoltar: () => openNetwork(''),
  authTestar: trTestarCredencial,
  authRemover: trRemoverCredencial,
  reconectar: reconnect,
  remover: disconnect,
  syncFonte: synchronise,
  removerFonte: removeSource,
  reenviar: trReenviar,
};

async function perform(action: () => boolean | Promise<boolean>) {
  if (await action()) await carregarTranspor();
}

/** Wires the view's controls, once. */
function initTranspor() {
  view.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest('button');
    for (const [name, value] of Object.entries(button?.dataset ?? {})) {
      const action = actions[name];
      if (button && action) void withBusyButton(button, () => perform(() => action(value ?? '')));
    }
  });

  for (const [form, submit, show, failure] of [
    ['#tr-publicacao', trEnviar, trStatus, 'Não foi possível publicar.'],
    ['#tr-canal-form', trConectar, showChannelMessage, 'Não foi possível conectar.'],
    ['#tr-fonte-form', trConectarFonte, showFeedMessage, 'Não foi possível conectar o feed.'],
    ['#tr-auth-wizard', trSalvarCredencial, trAuthMensagem, 'Não foi possível salvar a credencial.'],
  ] as const) {
    onSubmit(
      inView(form),
      () => perform(submit),
      (error) => show('erro', problem(error, failure)),
    );
  }
  const discover = inView<HTMLButtonElement>('#tr-fonte-descobrir');
  discover.addEventListener('click', () => withBusyButton(discover, () => perform(trDescobrirFonte)));

  inView('#tr-texto').addEventListener('input', trAgendarPlano);
  inView('#tr-praca').addEventListener('change', trAgendarPlano);
  inView('#tr-destinos').addEventListener('change', trAgendarPlano);
  inView('#tr-estrategia').addEventListener('change', () => {
    describeOptions();
    void trPlanejar();
  });
  // A date without its time is no change yet.
  for (const type of ['change', 'blur']) inView('#tr-quando').addEventListener(type, describeOptions);
  inView('#tr-arquivo').addEventListener('change', ({ target }) => chooseMedia((target as HTMLInputElement).files?.[0]));
  inView('#tr-midia-limpar').addEventListener('click', () => {
    trLimparMidia();
    trAgendarPlano();
  });
  const card = inView('#tr-publicacao');
  card.addEventListener('paste', ({ clipboardData }) => chooseMedia(clipboardData?.files[0]));
  card.addEventListener('dragover', (event) => event.preventDefault());
  card.addEventListener('drop', (event) => {
    if (!event.dataTransfer?.files.length) return;
    event.preventDefault();
    chooseMedia(event.dataTransfer.files[0]);
  });
  describeOptions();
}

initTranspor();
