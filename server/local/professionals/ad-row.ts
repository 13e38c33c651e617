import { readCity } from '../cities';
import type { professionals } from '../schema';
import { categoryKeywords } from './words';

type NewAd = Omit<typeof professionals.$inferInsert, 'cityName' | 'stateUf' | 'keywords'>;

/** An ad's columns, with those that follow from the others; `city` is as typed or chosen. */
export function adRow(ad: NewAd) {
  const { key, name, uf } = readCity(ad.city);
  return { ...ad, city: key, cityName: name, stateUf: uf, keywords: categoryKeywords(ad.category) };
}
