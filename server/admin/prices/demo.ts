import { randomBytes } from 'node:crypto';
import { DAY_MS, HOUR_MS } from '../../../common/time';
import { db } from '../../core/db';
import { person } from '../../demo/people';
import { issuePixCode } from '../../payments/gateway';
import { getPrices } from '../../payments/prices';
import { type Payment, payments } from '../../payments/schema';

type Sale = Pick<Payment, 'kind' | 'note' | 'amount_cents'>;

/** What somebody paid by Pix some days ago, on an afternoon. */
export function addPayment(handle: string, daysAgo: number, sale: Sale, details: Payment['details'] = {}) {
  const id = randomBytes(12).toString('hex');
  const created_at = Date.now() - daysAgo * DAY_MS - (daysAgo % 5) * HOUR_MS;
  const pix_code = issuePixCode(id, sale.amount_cents, sale.note, '');
  db.insert(payments)
    .values({ id, payer_sub: person(handle).id, ...sale, details, pix_code, created_at, paid_at: created_at + 40_000 })
    .run();
}

export function fillDemo() {
  const { feira_destaque_cents: amount_cents } = getPrices();
  for (const [handle, daysAgo, note] of [
    ['caio', 2, 'Destaque na Feira: violão clássico'],
    ['rosa', 9, 'Destaque na Feira: manta de tricô'],
    ['bia', 17, 'Destaque na Feira: bicicleta vermelha'],
  ] as const)
    addPayment(handle, daysAgo, { kind: 'market', note, amount_cents });
}
