import { formatDayAndClock } from '../../../common/dates';
import { formatCents, reaisToCents } from '../../../common/money';
import { taxIdDigits } from '../../../common/pix';
import { copyText } from '../device/share';
import { must } from '../dom/query';
import { element, html } from '../html';
import type { EarlierCharge, PixCharge } from '../records';
import { get } from '../request';
import { avisoRapido } from '../toast';
import './pix.css';

/** The digits of the CPF or CNPJ in a form's field; empty where the form does not ask for it, and null for what is neither. */
export function readTaxId(field: HTMLInputElement | null) {
  if (!field || field.closest<HTMLElement>('.field')?.hidden) return '';
  return taxIdDigits(field.value) || null;
}

interface PixTexts {
  /** What the picture is called. */
  alt?: string;
  copied: string;
  failed: string;
  /** What follows the payment where it is confirmed by itself. */
  next?: string;
}

/** Without a payment service, nothing begins before somebody has looked at the bank's statement. */
const CONFIRMED_BY_STAFF = 'Depois do Pix, a equipe da Voralê confere o pagamento e ativa para você.';

const COPIED_SHOWN_MS = 3000;

/** What pays a charge: its QR code, and its code to copy into a bank's app. */
export function pixPanel({ paymentId, pixCode, pixQr, isMock }: PixCharge, { alt = 'QR Code Pix', copied, failed, next }: PixTexts) {
  const panel = element(html`
    <div class="pix">
      <img src="data:image/png;base64,${pixQr}" width="200" height="200" alt="${alt}">
      <div class="field">
        <label for="pix-${paymentId}">Código Pix Copia e Cola</label>
        <div class="box"><input id="pix-${paymentId}" readonly value="${pixCode}"><button type="button" class="btn quiet small">Copiar</button></div>
      </div>
      <p class="meta" role="status"></p>
      <p>${isMock ? next : CONFIRMED_BY_STAFF}</p>
    </div>`);
  const field = must<HTMLInputElement>('input', panel);
  const status = must('[role="status"]', panel);
  must('button', panel).addEventListener('click', async () => {
    if (!(await copyText(pixCode))) {
      field.select();
      return avisoRapido(failed);
    }
    status.textContent = copied;
    window.setTimeout(() => (status.textContent = ''), COPIED_SHOWN_MS);
  });
  return panel;
}

/** What somebody can be charged for: the badge, or a boost of one thing. */
type Priced = { tipo: 'badge' } | { tipo: 'boost'; kind: string; ref_id: string };

/** Where that could not be looked up: whoever comes back from the bank's app may have a bad line. */
export const EARLIER_CHARGE_UNKNOWN = 'Não deu para ver se você já gerou um Pix. Se já pagou, não pague de novo.';

/** The charge for the same thing that its payer may have paid already. Where the staff mark payments, that takes hours. */
export async function findEarlierCharge(priced: Priced, signal?: AbortSignal) {
  const { cobranca } = await get<{ cobranca: EarlierCharge | null }>(`/api/cobranca?${new URLSearchParams(priced)}`, { signal });
  return cobranca;
}

/** Stands above whatever asks for the same payment again. */
export function earlierChargeNotice(charge: EarlierCharge) {
  const { valor, criada, para } = charge;
  const notice = element(html`
    <div class="notice warning earlier-pix">
      <p>Você gerou um Pix de <b>${formatCents(reaisToCents(valor))}</b> em ${formatDayAndClock(criada)} (<bdi>${para}</bdi>).</p>
      <p><b>Se já pagou, não pague de novo:</b> a equipe confere e avisa você.</p>
      <details><summary>Ainda não paguei: ver o código</summary></details>
    </div>`);
  must('details', notice).append(pixPanel(charge, { copied: '✓ Código Pix copiado!', failed: 'Copie o código Pix manualmente.' }));
  return notice;
}
