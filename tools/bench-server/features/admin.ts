import { eq } from 'drizzle-orm';
import { DAY_MS } from '../../../common/time';
import { sessions, staffMembers, visits } from '../../../server/accounts/schema';
import { db } from '../../../server/core/db';
import { type Fill, insertRows } from '../town';

const VISITS = 3000;

/** Ninety days of visits, read by somebody of the staff. */
export const fill: Fill = ({ scale, people, me, pick, random }) => {
  db.insert(staffMembers).values({ account_sub: me.id, role: 'administrador' }).run();
  db.update(sessions).set({ staff_until: Number.MAX_SAFE_INTEGER }).where(eq(sessions.account_sub, me.id)).run();
  const first = Date.now() - 89 * DAY_MS;
  const count = VISITS * scale;
  insertRows(visits, count, (i) => {
    const browser = Math.floor(random() * 200 * scale);
    const created_at = Math.round(first + (i / count) * 89 * DAY_MS);
    return {
      ...{
        created_at,
        vid: `v${browser}`,
        sid: `s${browser}-${Math.floor(created_at / DAY_MS)}`,
        account_sub: browser % 3 ? null : pick(people).id,
      },
      ...{ path: pick(['/', '/feira', '/papo', `/post/${i % 500}`]), referrer: '', device: 'mobile', browser: 'Chrome', system: 'Android' },
    };
  });
  return [
    { name: 'admin: audience', path: '/api/admin/analytics?days=90' },
    { name: 'admin: metrics', path: '/api/admin/metrics' },
    { name: 'admin: radar', path: `/api/admin/radar?city=${me.city}` },
  ];
};
