import { isCpfOrPhone, isPixKey, pixPayload, UNCLEAR_PIX_KEY, WRONG_PIX_KEY } from '../../../../common/pix';
import { copyText, copyWithToast } from '../../../shell/device/share';
import { must } from '../../../shell/dom/query';
import { element, html, put } from '../../../shell/html';
import { navigateTo } from '../../../shell/router';
import { openSheet } from '../../../shell/sheet';
import { avisoRapido } from '../../../shell/toast';
import { formValues } from '../../../shell/ui/form';
import { qrCode } from '../../../shell/ui/qr';
import { onSubmit } from '../../../shell/ui/submit';
import { requireReais } from '../../../shell/ui/typed-amount';
import { showFailure } from '../form';
import { dinheiro } from '../format';
import { root } from './root';

/** A charge to any Pix key, made on the device: the money goes straight to whoever owns the key. */

const card = must('#par-pix', root);
const form = must<HTMLFormElement>('form', card);
const code = must<HTMLInputElement>('#px-codigo', card);
/** What the code pays, in words: the fields may say something else by the time that somebody scans it. */
const about = must('.about', card);

function makeCode() {
  const { chave = '', nome = '', cidade = '', valor, descricao = '' } = formValues(form);
  if (!chave) throw new Error('Informe a chave Pix.');
  if (isCpfOrPhone(chave)) throw new Error(UNCLEAR_PIX_KEY);
  if (!isPixKey(chave)) throw new Error(WRONG_PIX_KEY);
  if (!nome) throw new Error('Informe o nome do beneficiário.');
  const amount = requireReais(valor);
  code.value = pixPayload(chave, nome, cidade || 'BRASIL', amount, descricao);
  about.textContent = `${amount ? dinheiro(amount) : 'Valor livre'} para ${nome}${descricao && ` · ${descricao}`}`;
  put(must('.qr', card), qrCode(code.value, 200, 'QR Code Pix'));
  must('.made', card).hidden = false;
}
onSubmit(form, makeCode, showFailure);

/** In a window of its own, which can stand on the counter's second screen; over the page where the browser allows none. */
function showToCustomer() {
  const qr = qrCode(code.value, 260, 'QR Code Pix');
  const opened = window.open('', '', 'width=420,height=540');
  if (!opened)
    return void openSheet(
      'Pague via Pix',
      html`<div class="pix-shown"><p class="name">${about.textContent}</p>${qr}<p class="meta">${code.value}</p></div>`,
    );
  const { document: page } = opened;
  page.documentElement.lang = 'pt-BR';
  page.title = 'Pague via Pix';
  page.body.style.cssText = 'display:grid;justify-items:center;gap:1rem;margin:1.5rem;font:1rem system-ui;overflow-wrap:anywhere';
  const heading = Object.assign(page.createElement('h1'), { textContent: 'Pague via Pix' });
  const line = (textContent: string | null) => Object.assign(page.createElement('p'), { textContent });
  page.body.replaceChildren(heading, line(about.textContent), page.importNode(element(qr), true), line(code.value));
}

const actions: Record<string, () => unknown> = {
  copy: () => copyWithToast(code.value, 'Código Pix copiado!'),
  show: showToCustomer,
  async share() {
    void copyText(code.value);
    avisoRapido('Código Pix copiado. Cole na conversa do Devu Vave.');
    await navigateTo('/devu-vave');
  },
};

card.addEventListener('click', ({ target }) => {
  const button = (target as Element).closest<HTMLButtonElement>('button[data-pix]');
  if (button) actions[button.dataset.pix ?? '']?.();
});
