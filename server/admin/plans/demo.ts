import { DAY_MS } from '../../../common/time';
import { updateAccount } from '../../accounts/accounts';
import { db } from '../../core/db';
import { person } from '../../demo/people';
import { endedSubscriptions } from '../../payments/plans/schema';
import { getPrices } from '../../payments/prices';
import { addPayment } from '../prices/demo';

/** Some pay by the month and one by the year; one has not renewed, and one is suspended. */
export function fillDemo() {
  const { selo_mensal_cents, selo_mensal_dias, selo_anual_cents, selo_anual_dias } = getPrices();
  const monthly = { kind: 'badge', note: 'Rove Divi, plano mensal', amount_cents: selo_mensal_cents } as const;
  const yearly = { kind: 'badge', note: 'Rove Divi, plano anual', amount_cents: selo_anual_cents } as const;

  addPayment('silvia', selo_mensal_dias - 3, monthly, { days: selo_mensal_dias });
  addPayment('biu', 12, monthly, { days: selo_mensal_dias });
  addPayment('dandara', 120, yearly, { days: selo_anual_dias });
  updateAccount(person('biu').id, { badge_until: Date.now() + (selo_mensal_dias - 12) * DAY_MS });
  updateAccount(person('dandara').id, { badge_until: Date.now() + (selo_anual_dias - 120) * DAY_MS });

  addPayment('emerson', selo_mensal_dias + 4, monthly, { days: selo_mensal_dias });
  addPayment('luana', 8, monthly, { days: selo_mensal_dias });
  db.insert(endedSubscriptions)
    .values([
      { account_sub: person('emerson').id, paid_until: Date.now() - 4 * DAY_MS, ended_at: Date.now() - 4 * DAY_MS },
      { account_sub: person('luana').id, paid_until: Date.now() + (selo_mensal_dias - 8) * DAY_MS, suspended: true },
    ])
    .run();
}
