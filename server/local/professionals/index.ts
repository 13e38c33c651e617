import { and, count, eq } from 'drizzle-orm';
import { Hono } from 'hono';
import type { ProEmDestaque, Profissional } from '../../../client/local/records';
import { PRO_CAT_LABEL, type ProCategory } from '../../../common/professionals';
import { anybody, currentUser } from '../../accounts/access';
import { isListedFor } from '../../accounts/blocks';
import { shownInCity } from '../../accounts/cities';
import { db } from '../../core/db';
import { pageSize } from '../../core/paging';
import { number, oneOf, parseFields, recordId, text } from '../../core/validate';
import { isOnline } from '../../realtime/presence';
import { readCity } from '../cities';
import { professionals } from '../schema';
import { listProfessionals, ORDER_NAMES } from './list';

const PROFESSIONALS_IN_DISCOVER = 8;

const queryFields = {
  q: text(80, 'A busca'),
  cat: text(40, 'A categoria'),
  cidade: text(60, 'A cidade'),
  nota: number(0, 5, 'A nota'),
  ordem: oneOf(ORDER_NAMES, 'A ordem').default('avaliacao'),
  id: recordId('O anúncio'),
  cursor: recordId('A página'),
};

const cityKey = (typed: string) => (typed && typed !== 'todas' ? readCity(typed).key : undefined);

export const professionalRoutes = new Hono()
  .get('/api/profissionais', anybody, (c) => {
    const viewer = currentUser(c);
    const { q, cat, cidade, nota, ordem, id, cursor } = parseFields(c.req.query(), queryFields);
    const city = cityKey(cidade);
    const limit = pageSize(c);
    const found = listProfessionals(viewer, {
      city,
      typed: q,
      minRating: nota ?? 0,
      where: and(
        cat && cat !== 'todas' ? eq(professionals.category, cat as ProCategory) : undefined,
        id ? eq(professionals.id, id) : undefined,
      ),
      order: ordem,
      limit: limit + 1,
      after: cursor ?? undefined,
    });
    const page = found.slice(0, limit);
    return c.json<{ professionals: Profissional[]; total: number; nextCursor: number | null }>({
      professionals: page,
      total:
        db
          .select({ total: count() })
          .from(professionals)
          .where(and(shownInCity(city, professionals.city), isListedFor(undefined, professionals.sub)))
          .get()?.total ?? 0,
      nextCursor: found.length > limit ? (page.at(-1)?.id ?? null) : null,
    });
  })

  /** The same people, as Discover lists them. */
  .get('/api/pros', anybody, (c) => {
    const found = listProfessionals(currentUser(c), { city: cityKey(c.req.query('city') ?? ''), limit: PROFESSIONALS_IN_DISCOVER });
    return c.json<{ pros: ProEmDestaque[] }>({
      pros: found.map(({ sub, name, avatarUrl, title, category }) => ({
        sub,
        name,
        picture: avatarUrl,
        area_label: PRO_CAT_LABEL[category],
        headline: title,
        online: isOnline(sub),
      })),
    });
  });
