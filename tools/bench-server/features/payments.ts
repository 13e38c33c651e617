import { DAY_MS } from '../../../common/time';
import { payments } from '../../../server/payments/schema';
import { type Fill, insertRows } from '../town';

/** Two years of badges and highlighted listings. The staff reads them. */
export const fill: Fill = ({ scale, people, pick }) => {
  const now = Date.now();
  insertRows(payments, 300 * scale, (index) => {
    const paid_at = now - (index % 700) * DAY_MS;
    return {
      ...{ id: `paid-${index}`, payer_sub: pick(people).id, kind: index % 3 ? 'badge' : 'market', amount_cents: 1990 },
      ...{ note: 'Rove Divi, plano mensal', details: { days: 30 }, created_at: paid_at, paid_at },
    };
  });
  return [
    { name: 'admin: payments', path: '/api/admin/payments' },
    { name: 'admin: plans', path: '/api/admin/trazi/planos' },
    { name: 'admin: map usage', path: '/api/admin/trazi/api-usage' },
  ];
};
