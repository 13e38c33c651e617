import { html } from '../../shell/html';
import { get } from '../../shell/request';
import { openSheet } from '../../shell/sheet';
import type { BoostRules } from '../records';

/** What somebody gets who pays for more views. */
export async function showBoostRules() {
  const { rules } = await get<BoostRules>('/api/boosts/rules');
  const title = 'Impulsionamento — R$ 30,00 por 15 dias (ou até 5.000 visualizações)';
  openSheet(title, html`<p>Regras:</p><ul id="boost-rules">${rules.map((rule) => html`<li>- ${rule}</li>`)}</ul>`);
}
