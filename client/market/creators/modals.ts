import { inQuotes } from '../../../common/text';
import { html } from '../../shell/html';
import { isOutdated, post } from '../../shell/request';
import { state } from '../../shell/state';
import { canTalkTo, cover, nameLine, placeLine } from './cards';
import { compacto, dinheiro, nota, requireWholeReais } from './format';
import { carregar, desenhar } from './home';
import { abrirModal, field, openForm, toast } from './modal';
import type { NewApplicationReply, Service } from './records';
import { creators } from './state';
import { trocarAba } from './tabs';

const creatorById = (id: number) => creators.dados?.criadores.find((creator) => creator.id === id);
const opportunityById = (id: number) => creators.dados?.oportunidades.find((opportunity) => opportunity.id === id);

/** A creator's profile, with the two ways to hire them. */
export function modalPerfil(id: number) {
  const criador = creatorById(id);
  if (!criador) return;
  const plan = (service: Service, label: string, price: number, detail: string, look = 'quiet') => html`
    <button class="btn wide plan ${look}" data-blg-contratar="${id}" data-servico="${service}"><span><span><b>${label}</b> · ${dinheiro(price)}</span><small>${detail}</small></span></button>`;
  abrirModal(
    criador.nome,
    html`
      <div class="who">${cover(criador)}<div class="grow">
        ${nameLine(criador)}
        <p class="meta">${placeLine(criador)}</p>
        <p class="meta">${compacto(criador.seguidores)} seguidores · ${compacto(criador.mediaViews)} views médias · ${nota(criador)}${criador.sub !== state.user?.sub && html` · <a class="link" href="/loja/${encodeURIComponent(criador.sub)}">Avaliar</a>`}</p>
      </div></div>
      ${criador.bio && html`<p><bdi>${inQuotes(criador.bio)}</bdi></p>`}
      ${
        criador.portfolio.length
          ? html`<ul class="strip portfolio">${criador.portfolio.map(
              ({ cor, titulo, views }) =>
                html`<li data-cor="${cor}"><span aria-hidden="true">▶</span><b>${titulo}</b><small>${compacto(views)} views</small></li>`,
            )}</ul>`
          : html`<p class="meta">Portfólio em construção.</p>`
      }
      ${plan('campanha', 'Produção + Rivir', criador.precoCampanha, 'grava, edita e publica no perfil do criador e na Zazur', '')}
      ${plan('producao', 'Só a produção', criador.precoProducao, 'grava e entrega o vídeo para você publicar')}
      ${canTalkTo(criador) && html`<button class="btn quiet wide" data-papo-sub="${criador.sub}">💬 Falar no Devu Vave antes de contratar</button>`}
      <p class="meta">Seguidores e views médias são informados pelo criador.</p>
      <p class="meta">O pagamento é combinado direto com o criador. A Voralê registra o pedido e o valor combinado. Todo vídeo pago sai identificado como publicidade.</p>
      <p class="meta">Direitos de imagem: o contrato define onde e por quanto tempo o vídeo pode ser usado pelo anunciante.</p>`,
  );
}

export function modalContratar(creatorId: number, servico: Service) {
  const criador = creatorById(creatorId);
  if (!criador) return;
  const isProduction = servico === 'producao';
  const valor = isProduction ? criador.precoProducao : criador.precoCampanha;
  openForm({
    id: `contratar-${creatorId}-${servico}`,
    title: `Contratar ${criador.nome}`,
    intro: html`<p>${isProduction ? 'Só a produção do vídeo' : 'Produção + divulgação no Rivir'} · <b>${dinheiro(valor)}</b></p>`,
    fields: html`
      ${field('Seu negócio', html`<input name="negocio" maxlength="80" required placeholder="Ex.: Padaria da Aurora" autocomplete="organization">`)}
      ${field('O que você quer divulgar', html`<textarea name="brief" rows="3" maxlength="800" required placeholder="Promoção, produto, data da gravação…"></textarea>`)}`,
    submit: 'Confirmar contratação',
    hint: 'O criador recebe o pedido como "aguardando". O pagamento é combinado direto entre vocês pelo Devu Vave.',
    signIn: 'Entre na Voralê para contratar.',
    async send(values, key) {
      const hire = { creatorId, servico, valor, ...values };
      const { aviso = '' } = await post<{ aviso?: string }>('/api/vezoruvaveru/hires', hire, { key }).catch(async (error) => {
        if (isOutdated(error)) {
          await carregar();
          modalContratar(creatorId, servico); // with today's price, and what was typed
        }
        throw error;
      });
      toast(`Pedido enviado para ${criador.nome}. ${aviso}`);
    },
  });
}

export function modalCandidatar(opportunityId: number) {
  const opportunity = opportunityById(opportunityId);
  if (!opportunity) return;
  const { negocio, conta, titulo, valor, servicoLabel } = opportunity;
  openForm({
    id: `candidatar-${opportunityId}`,
    title: inQuotes(negocio),
    intro: html`<p>@${conta} · <bdi>${inQuotes(titulo)}</bdi> · ${dinheiro(valor)} · ${servicoLabel}</p>`,
    fields: field(
      'Mensagem para o contratante',
      html`<textarea name="message" rows="3" maxlength="500" required placeholder="Conte como você faria esse vídeo."></textarea>`,
    ),
    submit: 'Enviar candidatura',
    hint: `Quem paga é @${conta}, direto a você. A Voralê não entra no pagamento.`,
    signIn: 'Entre na Voralê para se candidatar.',
    async send({ message }, key) {
      const { semPerfil } = await post<NewApplicationReply>('/api/vezoruvaveru/applications', { opportunityId, message }, { key });
      opportunity.minha = true;
      desenhar();
      if (semPerfil) trocarAba('perfil');
      toast(
        semPerfil
          ? 'Candidatura enviada. Falta seu perfil de criador: sem ele ninguém pode contratar você.'
          : 'Candidatura enviada. O contratante vê seu perfil e portfólio.',
      );
    },
  });
}

export function modalNovaOportunidade() {
  const city = creators.cidade === 'todas' ? '' : creators.cidade;
  openForm({
    id: 'vaga',
    title: 'Publicar vaga',
    fields: html`
      ${field('Negócio', html`<input name="negocio" maxlength="80" required autocomplete="organization">`)}
      ${field('O que você precisa', html`<input name="titulo" maxlength="120" required placeholder="Ex.: criador para divulgar a promoção">`)}
      <div class="pair">
        ${field('Cidade', html`<input name="cidade" maxlength="60" required placeholder="Cidade da campanha" value="${city}">`)}
        ${field('UF', html`<input name="uf" maxlength="2" placeholder="UF">`)}
      </div>
      <div class="pair">
        ${field('Categoria', html`<select name="categoria">${creators.dados?.categorias.map((name) => html`<option>${name}</option>`)}</select>`)}
        ${field('Valor por vídeo (R$)', html`<input name="valor" inputmode="numeric" maxlength="12" autocomplete="off" required>`)}
      </div>
      ${field('Serviço', html`<select name="servico"><option value="campanha">Produção + divulgação no Rivir</option><option value="producao">Só a produção do vídeo</option></select>`)}
      ${field('Detalhes', html`<textarea name="descricao" rows="3" maxlength="800" required></textarea>`)}`,
    submit: 'Publicar oportunidade',
    signIn: 'Entre na Voralê para publicar uma vaga.',
    async send({ valor, ...values }, key) {
      await post('/api/vezoruvaveru/opportunities', { ...values, valor: requireWholeReais(valor) }, { key });
      void carregar();
      trocarAba('oportunidades');
      toast('Oportunidade publicada.');
    },
  });
}
