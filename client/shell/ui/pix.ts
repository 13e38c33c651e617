import { copyText } from '../device/share';
import { must } from '../dom/query';
import { element, html } from '../html';
import type { PixCharge } from '../records';
import { avisoRapido } from '../toast';
import './pix.css';

interface PixTexts {
  /** What the picture is called. */
  alt?: string;
  copied: string;
  failed: string;
  /** What follows the payment where it is confirmed by itself. */
  next: string;
}

/** Without a payment service, nothing begins before somebody has looked at the bank's statement. */
const CONFIRMED_BY_STAFF = 'Depois do Pix, a equipe da Voralê confere o pagamento e ativa para você.';

const COPIED_SHOWN_MS = 3000;

/** What pays a charge: its QR code, and its code to copy into a bank's app. */
export function pixPanel({ pixCode, pixQr, isMock }: PixCharge, { alt = 'QR Code Pix', copied, failed, next }: PixTexts) {
  const panel = element(html`
    <div class="pix">
      <img src="data:image/png;base64,${pixQr}" width="200" height="200" alt="${alt}">
      <div class="field">
        <label for="pix-code">Código Pix Copia e Cola</label>
        <div class="box"><input id="pix-code" readonly value="${pixCode}"><button type="button" class="btn quiet small">Copiar</button></div>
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
