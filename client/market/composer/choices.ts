import { formatBrazilianDay } from '../../../common/dates';
import { formatCents } from '../../../common/money';
import { choose } from '../../shell/dom/choose';
import { must } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import type { MarketRules } from '../records';
import { feira } from '../state';
import { form } from './view';

const categories = must<HTMLSelectElement>('#feira-category', form);
const free = must<HTMLInputElement>('[name=feira-plan][value=free]', form);
const paid = must<HTMLInputElement>('[name=feira-plan][value=pago]', form);

/** Offers the categories that the server knows. What is chosen stays, or a half-written listing would change its category. */
export function fillCategories() {
  const chosen = categories.value;
  put(categories, html`${feira.categories.map((name) => html`<option value="${name}">${name}</option>`)}`);
  if (chosen) choose(categories, chosen);
}

/** Who may not publish for free now is offered the highlight. */
export function offerPlan() {
  (free.disabled ? paid : free).checked = true;
}

/** Says what the plans cost. */
export function showPlans({ gratis_dias, pago_cents, pago_dias, pode_gratis, libera_em }: MarketRules) {
  const wait = !pode_gratis && libera_em && ` (libera em ${formatBrazilianDay(libera_em)})`;
  label(paid, html`<b>Destaque</b> — ${formatCents(pago_cents)} por ${pago_dias} dias, aparece no topo da cidade`);
  label(free, html`<b>Grátis</b> — ${gratis_dias} dias no ar, 1 anúncio por vez${wait}`);
  if (free.disabled !== pode_gratis) return;
  free.disabled = !pode_gratis;
  offerPlan();
}

const label = (choice: HTMLInputElement, text: ReturnType<typeof html>) => put(choice.nextElementSibling as Element, text);
