import { and, eq, inArray, type SQL, type SQLWrapper, sql } from 'drizzle-orm';
import type { SQLiteColumn, SQLiteTable } from 'drizzle-orm/sqlite-core';
import type { City } from '../../client/shell/records';
import { Refusal } from '../core/errors';

/** The cities of the network, in the order in which people see them. */
export const cities: City[] = [
  { slug: 'recife-pe', name: 'Recife', uf: 'PE' },
  { slug: 'olinda-pe', name: 'Olinda', uf: 'PE' },
  { slug: 'caruaru-pe', name: 'Caruaru', uf: 'PE' },
  { slug: 'salvador-ba', name: 'Salvador', uf: 'BA' },
  { slug: 'fortaleza-ce', name: 'Fortaleza', uf: 'CE' },
  { slug: 'sao-paulo-sp', name: 'São Paulo', uf: 'SP' },
  { slug: 'campinas-sp', name: 'Campinas', uf: 'SP' },
  { slug: 'rio-de-janeiro-rj', name: 'Rio de Janeiro', uf: 'RJ' },
  { slug: 'belo-horizonte-mg', name: 'Belo Horizonte', uf: 'MG' },
  { slug: 'curitiba-pr', name: 'Curitiba', uf: 'PR' },
  { slug: 'porto-alegre-rs', name: 'Porto Alegre', uf: 'RS' },
  { slug: 'belem-pa', name: 'Belém', uf: 'PA' },
];

export const cityOf = (slug: string) => cities.find((city) => city.slug === slug);

/** Where something is published: a city of the network, or "todas", which nothing stands for as well. */
export function requireCity(slug: string) {
  if (!slug || slug === 'todas' || cityOf(slug)) return slug || 'todas';
  throw new Refusal(400, 'Essa cidade ainda não está na rede. Escolha outra.');
}

const plain = (name: string) =>
  name
    .normalize('NFD')
    .replace(/[^a-z]/gi, '')
    .toLowerCase();

/** The city that somebody means by a name, in the given state if there are several. */
export function cityNamed(name: string, uf: string) {
  const found = cities.filter((city) => plain(city.name) === plain(name));
  return found.find((city) => city.uf?.toLowerCase() === uf) ?? found[0];
}

/** The city that somebody typed or chose: "recife-pe", "Recife", "Recife - PE", "recife/pe", "Recife PE". */
export function cityMeant(typed: string) {
  const [name = '', uf = ''] = typed.trim().split(/\s*[-,/–(]\s*|\s+(?=[a-z]{2}$)/i);
  return cityOf(typed) ?? cityNamed(name, uf.trim().toLowerCase());
}

/** The condition for what a chosen city shows: its own things and those for the whole country. None for "todas". */
export const shownInCity = (chosen: string | undefined, column: SQLWrapper) =>
  !chosen || chosen === 'todas' ? undefined : inArray(column, [chosen, 'todas']);

/**
 * `shownInCity` for a long list: the condition that a row is among the first `limit` of the chosen city or of "todas". The
 * query around it orders and limits once more. With `shownInCity` and a join or a second filter, SQLite reads every row of
 * the city or of the country; this reads two pages of an index on (filter, city, order).
 */
export function pageInCity(
  table: SQLiteTable & { id: SQLiteColumn; city: SQLiteColumn },
  { city, where, order, limit }: { city?: string; where?: SQL; order: SQLWrapper; limit: number },
) {
  const scopes = !city || city === 'todas' ? [sql`1`] : [eq(table.city, city), eq(table.city, 'todas')];
  const pages = scopes.map(
    (scope) => sql`select * from (select ${table.id} from ${table} where ${and(scope, where)} order by ${order} limit ${limit})`,
  );
  return sql`${table.id} in (${sql.join(pages, sql` union all `)})`;
}
