import { isNull, lte, max, sql } from 'drizzle-orm';
import { pixPayload } from '../../common/pix';
import { db } from '../core/db';
import { settings } from '../core/settings';
import { transaction } from '../core/write';
import { payments } from './schema';
import { settlePayment } from './settlement';

/** Whether no money moves, and whatever is charged counts as paid after a few seconds. */
export const isMock = settings.testPaymentMs > 0;

/** Why nobody can pay, where that is so: screens say it in place of a form. */
export const paymentsClosed = settings.pixKey ? undefined : 'A Voralê ainda não recebe pagamentos nesta cidade.';

/** Whether a charge needs its payer's CPF or CNPJ: screens ask for it only then. For a payment service that wants it, `true`. */
export const needsTaxId: boolean = false;

/** The code with which a charge is paid. The tax id is for the payment service alone: it is neither kept nor logged. */
export const issuePixCode = (id: string, cents: number, note: string, _taxId: string) =>
  pixPayload(settings.pixKey, 'Vorale', 'Recife', cents / 100, note, id);

/** For the notice of a payment service that a charge was paid. There is none yet: until then the staff mark what has arrived. */
export const confirmPayment = (id: string) => transaction(() => settlePayment(id));

/** A job of the test mode. Of several charges for one thing, the newest is the one that somebody has on screen. */
export function payTestCharges() {
  if (!isMock) return;
  const { id, payer_sub, kind, details, created_at, paid_at, voided } = payments;
  const due = db
    // Beside max(), SQLite takes the id from the same row.
    .select({ id, newest: max(created_at) })
    .from(payments)
    .where(sql`${isNull(paid_at)} and not ${voided}`)
    .groupBy(payer_sub, kind, sql`${details} ->> 'kind'`, sql`${details} ->> 'ref_id'`)
    .having(lte(max(created_at), Date.now() - settings.testPaymentMs))
    .all();
  for (const charge of due) confirmPayment(charge.id);
}
