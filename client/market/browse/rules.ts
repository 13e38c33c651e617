import { formatBrazilianDay, formatDate } from '../../../common/dates';
import { formatCents } from '../../../common/money';
import { must } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import { get } from '../../shell/request';
import { showPlans } from '../composer/choices';
import type { MarketRules } from '../records';
import { view } from './view';

/** What selling costs, for whoever unfolds it and on the composer's plans. Without an answer both stay as they are. */
export async function loadMarketRules() {
  const rules = await get<MarketRules>('/api/market/rules').catch(() => null);
  if (!rules) return;
  const box = must('#feira-regras', view);
  must('p', box).textContent =
    `Grátis: ${rules.gratis_dias} dias no ar. Depois disso o anúncio sai do ar e você espera ${rules.espera_dias} dias para publicar de graça de novo.`;
  const list = must('ul', box);
  list.hidden = false;
  put(list, html`${rulesLines(rules).map((line) => html`<li>${line}</li>`)}`);
  showPlans(rules);
}

function rulesLines(rules: MarketRules) {
  const { selo, selo_ate, ativos, selo_limite, selo_dias, pode_gratis, libera_em } = rules;
  const perDay = Math.round(rules.selo_mensal_cents / Math.max(1, rules.selo_mensal_dias));
  const own = selo
    ? `✅ Seu rove divi está ativo${selo_ate ? ` até ${formatDate(selo_ate)}` : ''} — ${ativos} de ${selo_limite} anúncios em uso.`
    : !pode_gratis && libera_em && `⏳ Seu anúncio grátis usado recentemente. O próximo grátis libera em ${formatBrazilianDay(libera_em)}.`;
  return [
    own,
    `Destaque: ${formatCents(rules.pago_cents)} por ${rules.pago_dias} dias — aparece no topo da sua cidade.`,
    `Rove divi: ${formatCents(rules.selo_mensal_cents)} por ${rules.selo_mensal_dias} dias (${formatCents(perDay)} por dia) ou ${formatCents(rules.selo_anual_cents)} por ano — até ${selo_limite} anúncios de ${selo_dias} dias e perfil de profissional.`,
  ].filter((line) => typeof line === 'string');
}
