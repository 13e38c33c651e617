import { formatCents, reaisToCents } from '../../../common/money';
import { shorten } from '../../../common/text';
import type { BoostRules } from '../../feed/records';
import { showSignInHint } from '../../shell/account/guest';
import { $, must } from '../../shell/dom/query';
import { element, html } from '../../shell/html';
import type { PixCharge } from '../../shell/records';
import { get, post, refusalText } from '../../shell/request';
import { openSheet } from '../../shell/sheet';
import { state } from '../../shell/state';
import { EARLIER_CHARGE_UNKNOWN, earlierChargeNotice, findEarlierCharge, pixPanel, readTaxId } from '../../shell/ui/pix';
import { onSubmit } from '../../shell/ui/submit';
import './boost.css';

export type BoostKind = 'market' | 'professional' | 'video' | 'event';

const TITLE = '🚀 Impulsionar na Voralê';
const SUBMIT = '⚡ Gerar Pix Instantâneo';
const FIXED_RULES = ['R$ 30,00 por 15 dias ou até 5.000 visualizações.'];
const MAX_RULES = 4;
/** A clip is called by its caption, and a long one would push the code out of sight. */
const MAX_TITLE = 80;

const readRules = () => get<BoostRules>('/api/boosts/rules').catch((): BoostRules => ({ rules: FIXED_RULES }));

/** Offers to show something of one's own to more people: a listing, a storefront, a clip or an event. */
export async function impulsionarItem(kind: BoostKind, refId: string | number, title: string) {
  if (!state.user) return showSignInHint('impulsionar');
  const priced = { tipo: 'boost', kind, ref_id: String(refId) } as const;
  const [{ rules, fechado, semCpf }, earlier] = await Promise.all([readRules(), findEarlierCharge(priced).catch(() => undefined)]);
  if (fechado) return void openSheet(TITLE, html`<p class="notice">${fechado}</p>`);
  const thing = shorten(title, MAX_TITLE) || 'seu conteúdo';
  const sheet = openSheet(
    TITLE,
    html`
      <form class="boost" novalidate>
        <p>Destaque <b>${thing}</b> por <b>R$ 30,00</b> (15 dias ou até 5.000 visualizações).</p>
        <ul class="meta">${rules.slice(0, MAX_RULES).map((rule) => html`<li>${rule}</li>`)}</ul>
        ${!semCpf && html`<div class="field"><label for="boost-cpf">CPF ou CNPJ</label><input id="boost-cpf" inputmode="numeric" maxlength="18" placeholder="CPF ou CNPJ (somente números)" autocomplete="off"></div>`}
        <p class="notice danger" role="alert" hidden></p>
        <button class="btn wide">${SUBMIT}</button>
      </form>`,
  );
  const form = must<HTMLFormElement>('form.boost', sheet);
  if (earlier) form.before(earlierChargeNotice(earlier));
  const button = must<HTMLButtonElement>('.btn', form);
  const errorLine = must('[role="alert"]', form);
  const showFailure = (text: string) => {
    errorLine.textContent = text;
    errorLine.hidden = !text;
  };
  if (earlier === undefined) showFailure(EARLIER_CHARGE_UNKNOWN);
  async function showCharge() {
    const cpfCnpj = readTaxId($<HTMLInputElement>('input', form));
    if (cpfCnpj === null) return showFailure('Informe um CPF (11 dígitos) ou CNPJ (14 dígitos) válido.');
    showFailure('');
    button.textContent = '⏳ Gerando Pix…';
    const charge = await post<PixCharge>('/api/boost/criar-pix', { kind, refId: String(refId), cpfCnpj });
    const panel = pixPanel(charge, {
      copied: '✓ Código Pix copiado!',
      failed: 'Copie o código Pix manualmente.',
      next: 'Após o pagamento do Pix, seu impulsionamento é ativado automaticamente.',
    });
    const amount = formatCents(reaisToCents(charge.valor));
    panel.prepend(element(html`<div><h3>Pague via Pix: ${amount}</h3><p>Destaque de <b><bdi>${thing}</bdi></b></p></div>`));
    form.replaceWith(panel);
  }
  onSubmit(form, showCharge, (error) => {
    button.textContent = SUBMIT;
    showFailure(refusalText(error, 'Não foi possível gerar o Pix agora.'));
  });
}
