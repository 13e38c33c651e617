import { inQuotes } from '../../../../common/text';
import { copyText } from '../../../shell/device/share';
import { redraw } from '../../../shell/dom/redraw';
import { html } from '../../../shell/html';
import { isUnauthorized, refusalText, showError } from '../../../shell/request';
import { withBusyButton } from '../../../shell/ui/busy-button';
import { qrCode } from '../../../shell/ui/qr';
import type { TraziRide } from '../../records';
import { takeStep } from '../../step';
import { traziDinheiro } from '../text';
import { ridePath, TRAZI_TRACK } from './state';
import { part, show, write } from './view';

type Payment = NonNullable<TraziRide['pagamento']>;

const QR_PX = 168;

/** How far the payment has come, for the passenger. */
function stateOf({ status, clientPaidAt, driverReceivedAt }: Payment): { label: string; look: string; note: string } {
  if (status === 'conferido')
    return {
      label: 'Conferido',
      look: 'ok',
      note: 'Pagamento confirmado pelos dois lados. O valor foi 100% para o motorista, sem taxa por corrida.',
    };
  const received = 'O motorista já confirmou o recebimento. Se você pagou, marque abaixo para fechar a conferência.';
  if (clientPaidAt)
    return {
      label: 'Aguardando motorista',
      look: 'warn',
      note: driverReceivedAt ? received : 'Você marcou como pago. O motorista vai confirmar o recebimento no painel dele.',
    };
  if (driverReceivedAt) return { label: 'Confirme seu Pix', look: '', note: received };
  return {
    label: 'Pague no Pix',
    look: '',
    note: 'Pague o Pix direto para o motorista e toque em "Já paguei". Ele confirma o recebimento do outro lado.',
  };
}

/** The Pix code last drawn: a new picture at each poll could not be read by a camera. */
let drawnCode = '';

export function drawPayment({ pagamento, statusInterno }: TraziRide) {
  const isDue = statusInterno === 'concluida' && !!pagamento;
  show({ 'track-pay': isDue });
  if (!isDue) return;
  const { label, look, note } = stateOf(pagamento);
  const { pix, clientPaidAt, amount, status } = pagamento;
  write({
    'track-pay-valor': traziDinheiro(amount),
    'track-pay-status': label,
    'track-pay-nota': note,
    'track-pay-feedback': clientPaidAt ? 'Sua confirmação está registrada.' : '',
    'track-pay-label': `Pix copia e cola · ${pix ? inQuotes(pix.beneficiario) : 'motorista'}`,
  });
  part('track-pay-status').dataset.look = look;
  // Whoever finds the code again after both have confirmed might pay twice.
  const isSettled = status === 'conferido';
  show({
    'track-pay-pix': !!pix?.copiaECola && !isSettled,
    'track-pay-sem-chave': !pix?.copiaECola && !isSettled,
    'track-pay-paguei': !clientPaidAt,
  });
  if (pix?.copiaECola && pix.copiaECola !== drawnCode) drawCode(pix.copiaECola);
}

function drawCode(code: string) {
  drawnCode = code;
  part<HTMLInputElement>('track-pay-code').value = code;
  redraw(part('track-pay-qr'), codePicture(code));
}

function codePicture(code: string) {
  try {
    return qrCode(code, QR_PX, 'QR Code do Pix para o motorista');
  } catch {
    return html`QR indisponível`; // too long for any code; it can still be copied
  }
}

/** Tells the driver that the Pix was sent. */
export const reportPaid = (button: HTMLButtonElement, refresh: () => Promise<void>) =>
  withBusyButton(
    button,
    async () => {
      const done = 'Tudo certo! O motorista foi avisado para confirmar o recebimento.';
      const isTaken = () => !!TRAZI_TRACK.ride?.pagamento?.clientPaidAt;
      if (!(await takeStep(ridePath('payment'), { acao: 'paguei' }, { done, refresh, isTaken }))) return;
      write({ 'track-pay-feedback': done });
      await refresh();
    },
    (error) => {
      if (isUnauthorized(error)) return showError(error);
      write({ 'track-pay-feedback': refusalText(error, 'Não foi possível registrar o pagamento.') });
    },
  );

export async function copyPixCode() {
  const field = part<HTMLInputElement>('track-pay-code');
  if (await copyText(field.value)) write({ 'track-pay-feedback': 'Pix copiado. Cole no app do seu banco.' });
  else field.select(); // left selected, to copy by hand
}
