import { showSignInHint } from '../../shell/account/guest';
import { must } from '../../shell/dom/query';
import { element, html, put } from '../../shell/html';
import { refusalText } from '../../shell/request';
import { openSheet } from '../../shell/sheet';
import { state } from '../../shell/state';
import { EARLIER_CHARGE_UNKNOWN, earlierChargeNotice, findEarlierCharge, pixPanel, readTaxId } from '../../shell/ui/pix';
import { onSubmit } from '../../shell/ui/submit';
import { chargeTitle, createBadgeCharge, mostrarSucessoSelo, seloState, watchPayment } from './checkout';
import { msrAtualizarLabels, msrCarregarPrecos } from './prices';
import type { Plano, SeloCharge } from './records';
import './badge.css';

const CHECK_EVERY_MS = 3500;

const planButton = (plano: Plano, name: string) => html`
  <label class="choice"><input type="radio" name="plano" value="${plano}" ${plano === seloState.plano && html`checked`}>
    <span class="grow"><span class="name">${name}</span><span class="meta" id="msr-label-${plano}">carregando…</span></span></label>`;

/** Sells the badge over the screen that is open. */
export function abrirModalSeloRapido(plano: Plano = 'anual') {
  if (!state.user) return showSignInHint();
  seloState.plano = plano;
  const sheet = openSheet(
    '🛡️ Ativar Rove Divi Pro',
    html`
      <form class="quick-badge" id="msr-form" novalidate>
        <p class="meta">Seus anúncios ficam no topo da cidade e ganham o distintivo de verificado.</p>
        <div class="badge-plans">${planButton('mensal', 'Mensal')}${planButton('anual', 'Anual')}</div>
        <div class="field" hidden><label for="msr-cpf">CPF ou CNPJ</label><input id="msr-cpf" inputmode="numeric" maxlength="18" placeholder="CPF ou CNPJ (somente números)" autocomplete="off"></div>
        <p class="notice danger" id="msr-erro" role="alert" hidden></p>
        <button class="btn wide" id="msr-btn-gerar">⚡ Gerar Pix Instantâneo</button>
      </form>
      <div id="msr-pix-result"></div>`,
  );
  sheet.id = 'modal-selo-rapido';
  const closed = new AbortController();
  sheet.addEventListener('close', () => closed.abort());
  // Without prices the labels go on saying that they load, and a charge still works.
  msrCarregarPrecos(closed.signal).then(
    (prices) => {
      msrAtualizarLabels(sheet, prices);
      if (prices.vitalicio) put(form, html`<p class="notice success">✓ Seu Rove Divi está ATIVO (Vitalício)</p>`);
      else if (prices.fechado) put(form, html`<p class="notice">${prices.fechado}</p>`);
      else must('.field', form).hidden = !!prices.semCpf;
    },
    () => {},
  );
  findEarlierCharge({ tipo: 'badge' }, closed.signal).then(
    (earlier) => earlier && form.before(earlierChargeNotice(earlier)),
    () => showFailure(EARLIER_CHARGE_UNKNOWN),
  );

  let check: AbortController | undefined;
  const form = must<HTMLFormElement>('form.quick-badge', sheet);
  const errorLine = must('#msr-erro', sheet);
  const showFailure = (text: string) => {
    errorLine.textContent = text;
    errorLine.hidden = !text;
  };
  form.addEventListener('change', ({ target }) => {
    const { name, value } = target as HTMLInputElement;
    if (name === 'plano') seloState.plano = value as Plano;
  });
  const generateCharge = async () => {
    const cpfCnpj = readTaxId(must<HTMLInputElement>('#msr-cpf', sheet));
    if (cpfCnpj === null) return showFailure('Informe um CPF (11 dígitos) ou CNPJ (14 dígitos) válido.');
    showFailure('');
    const charge = await createBadgeCharge(cpfCnpj);
    if (closed.signal.aborted) return;
    check?.abort();
    check = showCharge(sheet, charge, closed.signal);
  };
  onSubmit(form, generateCharge, (error) => showFailure(refusalText(error, 'Falha ao gerar o Pix. Tente novamente.')));
}

/** Below the plans, of which another may still be chosen. Gives what ends the check of its payment. */
function showCharge(sheet: HTMLDialogElement, charge: SeloCharge, closed: AbortSignal) {
  const panel = pixPanel(charge, {
    copied: '✓ Copiado!',
    failed: 'Copie o código Pix manualmente.',
    next: '⏳ Aguardando confirmação do pagamento…',
  });
  panel.prepend(element(html`<h3>${chargeTitle(charge)}</h3>`));
  const result = must('#msr-pix-result', sheet);
  result.replaceChildren(panel);
  result.scrollIntoView({ behavior: 'smooth', block: 'start' });
  const replaced = new AbortController();
  watchPayment(charge.paymentId, CHECK_EVERY_MS, AbortSignal.any([closed, replaced.signal]), {
    onPaid() {
      sheet.close();
      mostrarSucessoSelo();
    },
    onVoid: () => sheet.close(),
  });
  return replaced;
}
