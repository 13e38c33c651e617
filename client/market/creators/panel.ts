import { inQuotes, joined, plural } from '../../../common/text';
import { must } from '../../shell/dom/query';
import { midiaUrl } from '../../shell/format';
import { html, type Markup, put } from '../../shell/html';
import { latest } from '../../shell/net/latest';
import { failureText, get, isUnauthorized, post } from '../../shell/request';
import { formValues } from '../../shell/ui/form';
import { retryBlock } from '../../shell/ui/retry';
import { onSubmit, sendChanges } from '../../shell/ui/submit';
import { requireWhole } from '../../shell/ui/typed-field';
import { keepBegunForms } from '../begun-forms';
import { dinheiro, nota, quando, requireWholeReais } from './format';
import { carregar } from './home';
import { failure, field, toast } from './modal';
import type { CreatorPanel, HireMade, HireReceived, OwnOpportunity } from './records';
import { creators } from './state';
import { view } from './view';

const ROTULO_STATUS: Record<string, string> = {
  aguardando: 'aguardando',
  aceita: 'aceita',
  recusada: 'recusada',
  entregue: 'vídeo entregue',
  ajuste: 'ajuste pedido',
  publicada: 'publicada no Rivir',
  concluida: 'concluída',
  cancelada: 'cancelada',
};

const box = must('#blg-perfil', view);
const nextLoad = latest();
const begunForms = keepBegunForms(box);

/** Somebody's desk: the work that they do for others, and the work that others do for them. */
export async function desenharPerfil() {
  const signal = nextLoad();
  try {
    const panel = await get<CreatorPanel>('/api/vezoruvaveru/me', { signal });
    put(box, panelMarkup(panel));
    begunForms.restore();
  } catch (error) {
    if (signal.aborted) return;
    if (isUnauthorized(error)) put(box, SIGN_IN);
    else box.replaceChildren(retryBlock(failureText(error), desenharPerfil));
  }
}

const SIGN_IN = html`
  <div class="empty"><p>Entre na Voralê para montar seu perfil de criador, acompanhar candidaturas e contratações.</p><a class="btn" href="/entrar">Entrar</a></div>`;

/** After anything that changes the lists and the desk. */
export const refresh = () => Promise.all([carregar(), creators.aba === 'perfil' && desenharPerfil()]);

function panelMarkup(panel: CreatorPanel) {
  const { perfil, candidaturas, recebidas, contratacoes, vagas } = panel;
  // What waits for an answer comes first; the profile is one line once it is there, and for a business that only hires.
  const onlyHires = contratacoes.length + vagas.length > 0 && !candidaturas.length;
  const isFirst = !perfil && !onlyHires;
  const form = profileForm(perfil, isFirst);
  return html`
    ${isFirst && form}
    ${recebidas.length > 0 && section('Pedidos recebidos', html`${recebidas.map(hireReceived)}`)}
    ${section('Contratações que fiz', contratacoes.length ? html`${contratacoes.map(hireMade)}` : html`<p class="meta">Você ainda não contratou ninguém.</p><button class="btn quiet small" data-blg-ir="para-voce">Ver criadores</button>`)}
    ${vagas.length > 0 && section('Minhas vagas', html`${vagas.map(ownOpportunity)}`)}
    ${section(
      'Minhas candidaturas',
      candidaturas.length
        ? html`${candidaturas.map(({ oportunidade: { negocio, titulo, valor }, status }) => work(inQuotes(negocio), html`${inQuotes(titulo)} · ${dinheiro(valor)}`, status))}`
        : html`<p class="meta">Nenhuma candidatura ainda. Veja as oportunidades abertas.</p><button class="btn quiet small" data-blg-ir="oportunidades">Ver oportunidades</button>`,
    )}
    ${!isFirst && form}`;
}

const section = (title: string, content: Markup) => html`<section class="desk"><h2>${title}</h2>${content}</section>`;

const work = (title: string, line: Markup, status: string, controls?: Markup | false) => html`
  <article class="work">
    <p class="title"><span class="name"><bdi>${title}</bdi></span><span class="state">${status}</span></p>
    <p class="meta">${line}</p>
    ${controls && html`<div class="buttons">${controls}</div>`}
  </article>`;

const chat = (sub: string) => html`<button class="btn quiet small" data-papo-sub="${sub}">💬 Devu Vave</button>`;

const video = (key: string, label: string) =>
  html`<a class="btn quiet small" href="${midiaUrl(key)}" target="_blank" rel="noopener">${label}</a>`;

const answer = (id: number, status: string, label: string, look = '') =>
  html`<button class="btn small ${look}" data-blg-hire="${id}" data-blg-novo="${status}">${label}</button>`;

/** While it runs it says who pays whom, larger than what either has typed: a business may be called "Já pago no Pix". */
function hireLine({ servicoLabel, valor, criada, status }: HireReceived | HireMade, due: string) {
  const isOver = ['recusada', 'concluida', 'cancelada'].includes(status);
  return html`
    ${!isOver && html`<b class="due">${due}: ${dinheiro(valor)}</b>`}
    ${joined(servicoLabel, isOver && dinheiro(valor), quando(criada))}`;
}

function hireReceived(hire: HireReceived) {
  const { id, negocio, cliente, clienteSub, brief, status, deliveryKey, ajuste } = hire;
  return work(
    negocio ? inQuotes(negocio) : cliente,
    html`${hireLine(hire, 'A receber do cliente')}${negocio && html` · <bdi>${cliente}</bdi>`}${brief && html` · <bdi>${inQuotes(brief)}</bdi>`}${ajuste && html`<span class="notice warning">Ajuste pedido: ${ajuste}</span>`}`,
    ROTULO_STATUS[status] ?? status,
    html`
      ${status === 'aguardando' && html`${answer(id, 'aceita', 'Aceitar')}${answer(id, 'recusada', 'Recusar', 'quiet')}`}
      ${(status === 'aceita' || status === 'ajuste') && html`<button class="btn small" data-blg-enviar-video="${id}">🎥 Enviar vídeo</button>`}
      ${deliveryKey && video(deliveryKey, 'Ver vídeo enviado')}
      ${clienteSub && chat(clienteSub)}`,
  );
}

function hireMade(hire: HireMade) {
  const { id, criador, servico, status, deliveryKey, publicadoId } = hire;
  return work(
    criador.nome || 'Criador',
    hireLine(hire, 'A pagar ao criador'),
    ROTULO_STATUS[status] ?? status,
    html`
      ${status !== 'ajuste' && deliveryKey && video(deliveryKey, 'Ver vídeo')}
      ${
        status === 'entregue' &&
        html`
        <button class="btn small" data-blg-aprovar="${id}" data-blg-servico="${servico}">Aprovar e publicar</button>
        <button class="btn quiet small" data-blg-ajuste="${id}">Pedir ajuste</button>`
      }
      ${status === 'publicada' && publicadoId && html`<a class="btn quiet small" href="/?post=${publicadoId}">Ver no feed</a>`}
      ${(status === 'aceita' || status === 'publicada') && answer(id, 'concluida', 'Recebi o vídeo')}
      ${criador.sub && chat(criador.sub)}
      ${criador.sub && status !== 'aguardando' && status !== 'recusada' && html`<a class="btn quiet small" href="/loja/${encodeURIComponent(criador.sub)}">Avaliar</a>`}`,
  );
}

function ownOpportunity({ id, titulo, negocio, valor, status, servico, candidatos }: OwnOpportunity) {
  const isOpen = status === 'aberta';
  const applicant = (one: OwnOpportunity['candidatos'][0]) => html`
    <li>
      <p><b><bdi>${one.nome}</bdi></b> <span class="meta">${one.handle && html`<bdi>@${one.handle}</bdi> · `}${nota(one)}${one.mensagem && html` · <bdi>${inQuotes(one.mensagem)}</bdi>`}</span></p>
      ${
        one.criadorId && isOpen && one.status !== 'contratada'
          ? html`<button class="btn small" data-blg-contratar-cand="${one.criadorId}" data-blg-vaga-id="${id}" data-blg-servico="${servico}" data-blg-negocio="${negocio}">Contratar</button>`
          : html`<span class="state">${one.status}</span>`
      }
    </li>`;
  return html`
    ${work(
      titulo,
      html`${negocio} · ${dinheiro(valor)} · ${status} · ${plural(candidatos.length, 'candidato', 'candidatos')}`,
      isOpen ? '' : status,
      isOpen && html`<button class="btn quiet small" data-blg-vaga="${id}">Encerrar</button>`,
    )}
    ${candidatos.length > 0 && html`<ul class="applicants">${candidatos.map(applicant)}</ul>`}`;
}

function profileForm(perfil: CreatorPanel['perfil'], isOpen: boolean) {
  const count = (name: string, value = 0) =>
    html`<input name="${name}" value="${value}" inputmode="numeric" maxlength="13" autocomplete="off">`;
  const price = (name: string, reais?: number) =>
    html`<input name="${name}" maxlength="12" inputmode="numeric" autocomplete="off" value="${reais}" placeholder="seu preço">`;
  const categories = creators.dados?.categorias ?? perfil?.categorias ?? [];
  const form = html`
    <form class="fields" id="blg-perfil-form">
      <div class="pair">
        ${field('Nome de criador', html`<input name="nome" maxlength="60" required value="${perfil?.nome}" autocomplete="nickname">`)}
        ${field('@usuário', html`<input name="handle" maxlength="30" placeholder="seunome" value="${perfil?.handle}" autocomplete="off" autocapitalize="none">`)}
      </div>
      <div class="pair">
        ${field('Cidade', html`<input name="cidade" maxlength="60" required placeholder="Sua cidade" value="${perfil?.cidade}" autocomplete="address-level2">`)}
        ${field('UF', html`<input name="uf" maxlength="2" required placeholder="UF" value="${perfil?.uf}" autocomplete="address-level1">`)}
      </div>
      <fieldset><legend class="label">Categorias de conteúdo</legend><div class="choices">
        ${categories.map((name) => html`<label class="chip"><input type="checkbox" name="categoria" value="${name}" ${perfil?.categorias.includes(name) && html`checked`}>${name}</label>`)}
      </div></fieldset>
      <div class="pair">
        ${field('Seguidores', count('seguidores', perfil?.seguidores))}
        ${field('Views médias por vídeo', count('mediaViews', perfil?.mediaViews))}
      </div>
      <div class="pair">
        ${field('Preço só produção (R$)', price('precoProducao', perfil?.precoProducao))}
        ${field('Produção + Rivir (R$)', price('precoCampanha', perfil?.precoCampanha))}
      </div>
      ${field('Apresentação', html`<textarea name="bio" rows="3" maxlength="400" placeholder="O que você grava, como trabalha, prazo de entrega…">${perfil?.bio}</textarea>`)}
      <button class="btn wide">${perfil ? 'Salvar alterações' : 'Criar meu perfil'}</button>
      <p class="meta">Perfil sem milhares de seguidores é bem-vindo: o que conta é o portfólio e as avaliações dos clientes.</p>
    </form>`;
  const title = perfil ? 'Seu perfil de criador' : 'Quero ser criador';
  return isOpen ? section(title, form) : html`<details class="desk"><summary><h2>${title}</h2></summary>${form}</details>`;
}

function readProfile(form: HTMLFormElement) {
  const { categoria, precoProducao, precoCampanha, ...values } = formValues(form);
  return {
    ...values,
    seguidores: requireWhole(must<HTMLInputElement>('[name=seguidores]', form)),
    mediaViews: requireWhole(must<HTMLInputElement>('[name=mediaViews]', form)),
    precoProducao: requireWholeReais(precoProducao),
    precoCampanha: requireWholeReais(precoCampanha),
    categorias: new FormData(form).getAll('categoria'),
  };
}

async function saveProfile(form: HTMLFormElement) {
  await sendChanges(form, readProfile, (changes) => post('/api/vezoruvaveru/creators', changes));
  begunForms.forget(form.id);
  toast('Perfil de criador salvo.');
  await refresh();
}
onSubmit(box, saveProfile, failure('Entre na Voralê para salvar seu perfil.'));
