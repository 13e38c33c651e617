import { and, desc, eq, type SQL, sql } from 'drizzle-orm';
import { Hono } from 'hono';
import type { CreatorsHome, Oportunidade } from '../../../client/market/creators/records';
import { anybody, currentUser } from '../../accounts/access';
import { notBlocked } from '../../accounts/blocks';
import { cities } from '../../accounts/cities';
import type { Account } from '../../accounts/schema';
import { db } from '../../core/db';
import { type Fields, parseFields, text } from '../../core/validate';
import { CATEGORIES, creatorRecords } from './profiles';
import { applications, creatorSearch, creators, opportunities, opportunitySearch } from './schema';
import { SERVICE_LABELS } from './services';

const MAX_LISTED = 60;

const queryFields = { city: text(60, 'A cidade'), cat: text(60, 'A categoria'), q: text(60, 'A busca') };

type Filters = Fields<typeof queryFields>;

export const homeRoutes = new Hono().get('/api/vezoruvaveru/home', anybody, (c) => {
  const viewer = currentUser(c);
  const filters = parseFields(c.req.query(), queryFields);
  return c.json<CreatorsHome>({
    criadores: listCreators(viewer, filters),
    oportunidades: listOpportunities(viewer, filters),
    categorias: CATEGORIES,
    cidades: cities.map(({ name }) => name),
    eu: viewer ? { sub: viewer.id } : null,
  });
});

/** The rows that a search finds. */
const found = (search: typeof creatorSearch, typed: string) =>
  typed ? sql`(select rowid from ${search.table} where ${search.matches(typed)})` : undefined;

const isIn = (id: SQL, rows: SQL | undefined) => rows && sql`${id} in ${rows}`;

/** The newest, and of these first those with the badge: it is what makes more people see them. */
function listCreators(viewer: Account | undefined, { city, cat, q }: Filters) {
  const rows = db
    .select()
    .from(creators)
    .where(
      and(
        notBlocked(viewer?.id, creators.account_sub),
        city && city !== 'todas' ? eq(creators.cidade, city) : undefined,
        cat ? sql`exists (select 1 from json_each(${creators.categorias}) where value = ${cat})` : undefined,
        isIn(sql`${creators.id}`, found(creatorSearch, q)),
      ),
    )
    .orderBy(desc(creators.id))
    .limit(MAX_LISTED)
    .all();
  return creatorRecords(rows).sort((one, other) => Number(!!other.selo) - Number(!!one.selo));
}

function listOpportunities(viewer: Account | undefined, { city, cat, q }: Filters): Oportunidade[] {
  const applied = sql`exists (select 1 from ${applications} as a where a.opportunity_id = ${opportunities}.id and a.account_sub = ${viewer?.id ?? ''})`;
  const { id, negocio, titulo, descricao, cidade, uf, categoria, valor, servico } = opportunities;
  const rows = db
    .select({
      id,
      negocio,
      titulo,
      descricao,
      cidade,
      uf,
      categoria,
      valor,
      servico,
      minha: applied.mapWith(Boolean),
      owner: opportunities.owner_sub,
    })
    .from(opportunities)
    .where(
      and(
        eq(opportunities.status, 'aberta'),
        notBlocked(viewer?.id, opportunities.owner_sub),
        city && city !== 'todas' ? eq(cidade, city) : undefined,
        cat ? eq(categoria, cat) : undefined,
        isIn(sql`${id}`, found(opportunitySearch, q)),
      ),
    )
    .orderBy(desc(id))
    .limit(MAX_LISTED)
    .all();
  return rows.map(({ servico, owner, ...opportunity }) => ({
    ...opportunity,
    servicoLabel: SERVICE_LABELS[servico],
    propria: owner === viewer?.id,
  }));
}
