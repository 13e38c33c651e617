import { Hono } from 'hono';
import type { Boost } from '../../client/feed/records';
import { Refusal } from '../core/fields';
import { Collection } from '../core/store';

/** Somebody paid for more people to see a thing of theirs: until the day is over or enough have seen it. */
interface BoostRecord extends Boost {
  owner_sub: string;
  ends_at: number;
}

export const boosts = new Collection<BoostRecord>('boosts');

const isRunning = ({ views, target_views, ends_at }: BoostRecord) => views < target_views && ends_at > Date.now();

const rules = [
  'Seu anúncio, perfil profissional, vídeo ou evento aparece com destaque para a cidade.',
  'Custa R$ 30,00 e dura 15 dias, ou até 5.000 visualizações: o que vier primeiro.',
  'O pagamento é por Pix, e o destaque começa assim que ele é confirmado.',
  'O conteúdo segue as mesmas regras de qualquer publicação.',
];

export const boostRoutes = new Hono()
  .get('/api/boosts/active', (c) => {
    const kind = c.req.query('kind');
    const running = boosts.filter((boost) => isRunning(boost) && (!kind || boost.kind === kind));
    return c.json({ boosts: running.map(({ owner_sub, ends_at, ...boost }): Boost => boost) });
  })

  .get('/api/boosts/rules', (c) => c.json({ rules }))

  .post('/api/boosts/:id/view', (c) => {
    const boost = boosts.get(Number(c.req.param('id')));
    if (!boost || !isRunning(boost)) throw new Refusal(404, 'Este destaque já terminou.');
    const { views } = boosts.change(boost, { views: boost.views + 1 });
    return c.json({ views });
  });
