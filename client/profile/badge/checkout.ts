import { formatCents, reaisToCents } from '../../../common/money';
import { must } from '../../shell/dom/query';
import { element, html } from '../../shell/html';
import { poll } from '../../shell/net/poll';
import { get, post } from '../../shell/request';
import { navigateTo } from '../../shell/router';
import { showSheet } from '../../shell/sheet';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import type { PagamentoSelo, Plano, SeloCharge } from './records';

/** What both checkouts share: the plan chosen last, and the charge made last. */
export const seloState = { plano: 'anual' as Plano, paymentId: '' };

/** Asks for a charge of the chosen plan; the CPF or CNPJ as `readTaxId` gives it. */
export async function createBadgeCharge(cpfCnpj: string) {
  const charge = await post<SeloCharge>('/api/selo/criar-pix', { plano: seloState.plano, cpfCnpj });
  seloState.paymentId = charge.paymentId;
  return charge;
}

export const chargeTitle = ({ valor, plano }: SeloCharge) =>
  `Pague via Pix: ${formatCents(reaisToCents(valor))} (${plano === 'anual' ? 'Plano Anual' : 'Plano Mensal'})`;

interface PaymentOutcome {
  onPaid(): void;
  /** Nobody may pay it any more: another one was paid in its place, as in another tab. */
  onVoid(): void;
}

/** Asks until the charge is paid or void. One that was made before the page lost its connection is found when that is back. */
export function watchPayment(paymentId: string, everyMs: number, signal: AbortSignal, { onPaid, onVoid }: PaymentOutcome) {
  const over = new AbortController();
  const end = (tell: () => void) => {
    if (over.signal.aborted) return;
    over.abort();
    tell();
  };
  const address = `/api/selo/check-payment?paymentId=${encodeURIComponent(paymentId)}`;
  poll(
    async () => {
      const { status, aviso } = await get<PagamentoSelo>(address, { signal });
      if (status === 'pago') end(onPaid);
      if (!aviso) return;
      end(onVoid);
      avisoRapido(aviso);
    },
    { everyMs, signal: AbortSignal.any([signal, over.signal]), immediate: false },
  );
}

/** Tells that the badge is active, over whatever is on screen. */
export function mostrarSucessoSelo() {
  if (state.user) state.user.badge = 'azul';
  state.seloAtivo = true;
  if (document.getElementById('selo-success-overlay')) return;
  const overlay = element<HTMLDialogElement>(html`
    <dialog class="sheet badge-success" id="selo-success-overlay" aria-labelledby="selo-success-title">
      <p class="signs" aria-hidden="true">🎉 🛡️ ✨</p>
      <h2 id="selo-success-title">Pagamento confirmado</h2>
      <p>Seu <b>Rove Divi</b> está ativo. Ele aparece no perfil e nas publicações.</p>
      <p class="meta">Todos os benefícios foram liberados: prioridade para motoristas/entregadores, destaque VIP para empresas e uso completo da plataforma.</p>
      <form method="dialog"><button class="btn" value="/perfil">Ver Meu Perfil</button><button class="btn quiet" value="/">Ir para a Zazur</button></form>
    </dialog>`);
  document.body.append(overlay);
  showSheet(overlay);
  must('button', overlay).focus();
  overlay.addEventListener('close', () => {
    overlay.remove();
    if (overlay.returnValue) void navigateTo(overlay.returnValue);
  });
}
