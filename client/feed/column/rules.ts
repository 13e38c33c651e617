import { element, html } from '../../shell/html';
import { api, failureText } from '../../shell/request';
import { showSheet } from '../../shell/sheet';
import { icon } from '../../shell/ui/icon';

/** What somebody gets who pays for more views. */
export async function showBoostRules() {
  const rules = await api<{ rules: string[] }>('/api/boosts/rules').then(
    (reply) => html`<p>Regras:</p><ul class="rules">${reply.rules.map((rule) => html`<li>- ${rule}</li>`)}</ul>`,
    (error) => html`<p>${failureText(error)}</p>`,
  );
  const sheet = element<HTMLDialogElement>(html`
    <dialog class="sheet" closedby="any" aria-labelledby="boost-rules">
      <form class="sheet-head" method="dialog"><h2 id="boost-rules">Impulsionamento — R$ 30,00 por 15 dias (ou até 5.000 visualizações)</h2><button class="icon-btn" aria-label="Fechar">${icon('x')}</button></form>
      ${rules}
    </dialog>`);
  document.body.append(sheet);
  showSheet(sheet);
  sheet.addEventListener('close', () => window.setTimeout(() => sheet.remove(), 300));
}
