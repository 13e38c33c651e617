import { and, eq, gt, lt } from 'drizzle-orm';
import { Hono } from 'hono';
import type { Boost } from '../../client/feed/records';
import { anybody, currentUser } from '../accounts/access';
import { notBlocked } from '../accounts/blocks';
import { db } from '../core/db';
import { Refusal } from '../core/errors';
import { idParam } from '../core/validate';
import { write } from '../core/write';
import { admitShowing } from '../feed/showings';
import { boosts } from './schema';

const MAX_BOOSTS_LISTED = 10;

const RULES = [
  'Seu anúncio, perfil profissional, vídeo ou evento aparece com destaque para a cidade.',
  'Custa R$ 30,00 e dura 15 dias, ou até 5.000 visualizações: o que vier primeiro.',
  'O pagamento é por Pix, e o destaque começa assim que ele é confirmado.',
  'O conteúdo segue as mesmas regras de qualquer publicação.',
];

const isRunning = () => and(gt(boosts.ends_at, Date.now()), lt(boosts.views, boosts.target_views));

export const boostRoutes = new Hono()
  /** Those that end first come first, so that each gets its turn. */
  .get('/api/boosts/active', anybody, (c) => {
    const asked = c.req.query('kind') as Boost['kind'] | undefined;
    const { id, kind, ref_id, title, views, target_views } = boosts;
    const running = db
      .select({ id, kind, ref_id, title, views, target_views })
      .from(boosts)
      .where(and(isRunning(), asked ? eq(kind, asked) : undefined, notBlocked(currentUser(c)?.id, boosts.owner_sub)))
      .orderBy(boosts.ends_at)
      .limit(MAX_BOOSTS_LISTED)
      .all();
    return c.json<{ boosts: Boost[] }>({ boosts: running });
  })

  .get('/api/boosts/rules', anybody, (c) => c.json<{ rules: string[] }>({ rules: RULES }))

  .post('/api/boosts/:id/view', anybody, (c) =>
    write<Pick<Boost, 'views'>>(c, () => {
      const boost = db
        .select()
        .from(boosts)
        .where(and(eq(boosts.id, idParam(c)), isRunning(), notBlocked(currentUser(c)?.id, boosts.owner_sub)))
        .get();
      if (!boost) throw new Refusal(404, 'Este destaque já terminou.');
      if (!admitShowing(c, `boost ${boost.id}`)) return { views: boost.views };
      const views = boost.views + 1;
      db.update(boosts).set({ views }).where(eq(boosts.id, boost.id)).run();
      return { views };
    }),
  );
