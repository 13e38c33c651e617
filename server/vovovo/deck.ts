import { and, count, desc, eq, inArray, lt, ne, type SQL, sql } from 'drizzle-orm';
import { type Context, Hono } from 'hono';
import type { VovovoCard, VovovoDeck, VovovoPerfil } from '../../client/vovovo/records';
import { MAX_COUNTED, MAX_KM, vovovoIntentMeta } from '../../common/dating';
import { member, requireUser } from '../accounts/access';
import { notMuted } from '../accounts/blocks';
import { cities } from '../accounts/cities';
import { type Account, accounts } from '../accounts/schema';
import { db } from '../core/db';
import { kmBetweenCities } from '../map/cities';
import { cardsFor, homeOf } from './cards';
import { countsOf } from './interactions';
import { photosOf } from './photos';
import { profileOf } from './profiles';
import { datingProfiles } from './schema';
import { isShownTo, refuseMinor } from './visible';

const PAGE_SIZE = 40;

const GENDERS: Record<string, 'mulher' | 'homem'> = { mulheres: 'mulher', homens: 'homem' };

const rowId = sql<number>`${datingProfiles}.rowid`;

/** The cities that the filters leave, the nearest first. A city that somebody names is shown however far away it is. */
function citiesInReach(home: string, chosen: string | undefined, km: number) {
  if (chosen && chosen !== 'todas') return [chosen];
  const distance = (slug: string) => kmBetweenCities(home, slug) ?? 0;
  return cities
    .map(({ slug }) => slug)
    .filter((slug) => km >= MAX_KM || distance(slug) <= km)
    .sort((one, other) => distance(one) - distance(other));
}

const isInDeckOf = ({ id }: Account) => and(ne(accounts.id, id), isShownTo(id), notMuted(id, accounts.id));

/** How many people all pages have together. */
function countPeople(viewer: Account, reach: string[], filters: SQL[]) {
  const people = db
    .select({ sub: datingProfiles.account_sub })
    .from(datingProfiles)
    .crossJoin(accounts)
    .where(and(eq(accounts.id, datingProfiles.account_sub), inArray(datingProfiles.shown_city, reach), ...filters, isInDeckOf(viewer)))
    .limit(MAX_COUNTED)
    .as('people');
  return db.select({ total: count() }).from(people).get()?.total ?? 0;
}

/**
 * One page of the deck: city by city, the newest profiles first, so that it reads what it shows and no more. The cursor names
 * the city and the row where the page before ended.
 */
function readPage(viewer: Account, reach: string[], filters: (SQL | undefined)[], cursor: string | undefined) {
  const [lastCity = '', lastRow] = cursor?.split(':') ?? [];
  const found: { sub: string; row: number; city: string }[] = [];
  for (const city of reach.slice(Math.max(0, reach.indexOf(lastCity)))) {
    const rest = db
      .select({ sub: datingProfiles.account_sub, row: rowId, city: datingProfiles.shown_city })
      .from(datingProfiles)
      .crossJoin(accounts) // keeps the join order: from the profiles of the city, in theirs
      .where(
        and(
          eq(accounts.id, datingProfiles.account_sub),
          eq(datingProfiles.shown_city, city),
          ...filters,
          city === lastCity ? lt(rowId, Number(lastRow) || 0) : undefined,
          isInDeckOf(viewer),
        ),
      )
      .orderBy(desc(rowId))
      .limit(PAGE_SIZE + 1 - found.length)
      .all();
    found.push(...rest);
    if (found.length > PAGE_SIZE) break;
  }
  const page = found.slice(0, PAGE_SIZE);
  const last = page.at(-1);
  return { subs: page.map(({ sub }) => sub), next: last && found.length > PAGE_SIZE ? `${last.city}:${last.row}` : null };
}

function dealDeck(viewer: Account, ownProfile: VovovoPerfil | null, query: (name: string) => string | undefined) {
  const gender = GENDERS[query('pref') ?? ''];
  const intent = vovovoIntentMeta(query('intent') ?? '')?.id;
  const filters = [gender && eq(datingProfiles.gender, gender), intent && eq(datingProfiles.intent, intent)].filter(
    (one) => !!one,
  ) as SQL[];
  const reach = citiesInReach(homeOf(viewer, ownProfile), query('city'), Number(query('km')) || 100);
  const { subs, next } = readPage(viewer, reach, filters, query('apos'));
  const cards = cardsFor(viewer, ownProfile, subs);
  // Whoever shows no photo comes after the others, and last whom the viewer has answered already.
  const place = ({ curtidaPorMim, flechadaPorMim, photo }: VovovoCard) => (curtidaPorMim || flechadaPorMim ? 2 : photo ? 0 : 1);
  return { cards: cards.sort((one, other) => place(one) - place(other)), total: countPeople(viewer, reach, filters), next };
}

export const datingDeckRoutes = new Hono().get('/api/vovovo/deck', member, (c: Context) => {
  const viewer = requireUser(c);
  refuseMinor(viewer);
  const meuPerfil = profileOf(viewer.id);
  return c.json<VovovoDeck>({
    meuPerfil,
    minhasFotos: photosOf(viewer.id),
    counts: countsOf(viewer),
    ...dealDeck(viewer, meuPerfil, (name) => c.req.query(name)),
  });
});
