import { must } from '../../shell/dom/query';
import { redraw } from '../../shell/dom/redraw';
import { html } from '../../shell/html';
import { rankedLine } from '../frame/charts';
import { thousands } from '../frame/format';
import { block, figures, nothing } from '../frame/pieces';
import { api } from '../frame/request';
import { onLoad } from '../frame/tabs';
import type { Metricas } from './records';

/** The profiles above the cities come with the overview, which every reload reads first. */
async function carregarMetricas() {
  const reply = await api<Metricas>('/api/admin/metrics');
  const { dau, wau, mau, usuariosTotal, posts30d, postsTotal, retencaoD7, cohortTotal, cohortRetidos } = reply;
  redraw(
    must('#metricas-cards'),
    figures([
      ['DAU (24h)', thousands(dau), `WAU ${thousands(wau)} · MAU ${thousands(mau)}`],
      ['Usuários totais', thousands(usuariosTotal), `${thousands(posts30d)} posts em 30 dias`],
      ['Posts totais', thousands(postsTotal), 'acumulado'],
      [
        'Retenção D7',
        `${retencaoD7}%`,
        `coorte de ${thousands(cohortTotal)} cadastros (7-14d atrás), ${thousands(cohortRetidos)} voltaram`,
      ],
    ]),
  );
  redraw(must('#metricas-cidades'), block('Posts por cidade', 'últimos 30 dias', cityList(reply)));
  const days = reply.cadastrosPorDia.map(({ dia, n }) => `${dia}: ${n}`).join(' · ');
  redraw(must('#metricas-serie'), block('Cadastros por dia', 'últimos 30 dias', html`<p class="meta">${days || 'sem dados'}</p>`));
}

function cityList({ porCidade }: Metricas) {
  const max = Math.max(1, ...porCidade.map(({ n }) => n));
  return porCidade.length
    ? html`<ul class="ranking">${porCidade.map(({ city, n }) => rankedLine(city || '—', n, max, thousands(n)))}</ul>`
    : nothing('Sem posts no período.');
}

onLoad('metricas', carregarMetricas);
