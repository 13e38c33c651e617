import { eq } from 'drizzle-orm';
import { db } from '../../core/db';
import { type PartnerStore, partnerStores } from './schema';

/** Somebody's store, if they have made one. */
export const storeOf = (ownerSub: string): PartnerStore | undefined =>
  db.select().from(partnerStores).where(eq(partnerStores.owner_sub, ownerSub)).get();

/** What kind of shop a category means, in the singular. */
const KINDS: Record<string, string> = {
  Restaurantes: 'Restaurante',
  Pizza: 'Pizzaria',
  Lanches: 'Lanchonete',
  Bebidas: 'Loja de bebidas',
};

export const kindOfStore = (categoria: string) => KINDS[categoria] ?? categoria;

/** An address for a store that nobody else has. It stays when the store changes its name, because people have shared it. */
export function newSlug(nome: string) {
  const plain = nome
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .slice(0, 50)
    .replace(/^-|-$/g, '');
  const base = plain || 'loja';
  for (let n = 1; ; n++) {
    const slug = n === 1 ? base : `${base}-${n}`;
    if (!db.select().from(partnerStores).where(eq(partnerStores.slug, slug)).get()) return slug;
  }
}
