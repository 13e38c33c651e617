import { $, must } from '../../shell/dom/query';
import { redraw } from '../../shell/dom/redraw';
import { R$, thousands } from '../frame/format';
import { block, figures, nothing, table } from '../frame/pieces';
import { api } from '../frame/request';
import { onEveryLoad, setCounter } from '../frame/tabs';
import type { PrecosPlataforma, Resumo } from './records';

/** What the network charges now; empty until the overview was read. */
export let PRECOS: Partial<PrecosPlataforma> = {};
let ULTIMO_RESUMO: Resumo | null = null;

/** Reads the figures above the panel. */
async function carregarResumo() {
  const resumo = await api<Resumo>('/api/admin/overview');
  ULTIMO_RESUMO = resumo;
  PRECOS = resumo.precos ?? {};
  redraw(must('#cards'), overviewCards(resumo));
  setCounter('reports', resumo.denuncias);
  setCounter('trazi', resumo.cadastros);
  renderResumoPerfis();
}

function overviewCards(r: Resumo) {
  const demo = (count = 0) => `${thousands(count)} de demonstração`;
  const cities = r.porCidade.slice(0, 3).map(({ city, n }) => `${city} (${thousands(n)})`);
  return figures([
    ['Acessos hoje', thousands(r.acessosHoje), `${thousands(r.visitantesHoje)} visitantes · ${thousands(r.sessoesHoje)} visitas`],
    ['Acessos em 30 dias', thousands(r.acessosMes), `${thousands(r.visitantesMes)} visitantes únicos`],
    ['Usuários reais', thousands(r.usuarios - r.usuariosDemo), `${thousands(r.novos7)} novos em 7 dias · ${demo(r.usuariosDemo)}`],
    ['Publicações reais', thousands(r.posts - r.postsDemo), `${thousands(r.comentarios)} comentários · ${demo(r.postsDemo)}`],
    ['Denúncias', thousands(r.denuncias), 'aguardando revisão'],
    ['Bloqueados', thousands(r.bloqueados), 'contas suspensas'],
    ['Selos azuis', thousands(r.selos - r.selosDemo), `ativos · ${demo(r.selosDemo)}`],
    ['Anúncios', thousands(r.adsAtivos), 'no ar agora'],
    ...(r.receitaOculta
      ? []
      : [['Receita total', R$(r.receitaCents), `${R$(r.receita30Cents)} nos últimos 30 dias`] satisfies [string, string, string]]),
    ['Cidades', thousands(r.porCidade.length), cities.join(' · ') || '—'],
    ['Aparelhos na base', thousands(r.baseVisitantes), 'visitantes identificados (histórico)'],
  ]);
}

/** Draws who the accounts are and what they use, here and in the metrics. */
function renderResumoPerfis() {
  if (!ULTIMO_RESUMO) return;
  const { perfis, usoPorPerfil, usuarios, usuariosDemo } = ULTIMO_RESUMO;
  const cards = figures([
    ['Contas comuns', thousands(perfis.comuns), 'sem perfil profissional nem selo'],
    ['Profissionais', thousands(perfis.profissionais), `${thousands(perfis.profissionaisComSelo)} com rove divi`],
    ['Selos azuis', thousands(perfis.comSelo), 'ativos hoje'],
    ['Equipe', thousands(perfis.equipe), 'contas de trabalho'],
  ]);
  const profiles = usuarios > usuariosDemo ? cards : nothing('Por enquanto, só há contas de demonstração.');
  const uses = usoPorPerfil.map(({ nome, total, comuns, profissionais }) => [nome, ...[total, comuns, profissionais].map(thousands)]);
  const places = {
    '#users-resumo': profiles,
    '#metricas-perfis': block('Perfis da rede', 'contas reais', profiles),
    '#metricas-uso': block(
      'Quem usa cada ferramenta',
      'contas distintas',
      uses.length ? table(['Ferramenta', 'Contas', 'Comuns', 'Profissionais'], uses) : nothing('Sem dados.'),
    ),
  };
  for (const [selector, markup] of Object.entries(places)) {
    const place = $(selector);
    if (place) redraw(place, markup);
  }
}

onEveryLoad(carregarResumo);
