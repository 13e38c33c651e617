import { readCity } from '../cities';
import type { ProfessionalRow, professionals } from '../schema';
import { categoryKeywords } from './words';

type NewAd = Omit<typeof professionals.$inferInsert, 'cityName' | 'stateUf' | 'keywords'>;

/** An ad's columns, with those that follow from the others; `city` is as typed or chosen. */
export function adRow(ad: NewAd) {
  const { key, name, uf } = readCity(ad.city);
  return { ...ad, city: key, cityName: name, stateUf: uf, keywords: categoryKeywords(ad.category) };
}

/** What the post says that announces an ad. */
export const announcementOf = ({ id, name, title, servicesTags, bio, city }: ProfessionalRow) => ({
  body: bio,
  subject: [name, title, ...servicesTags].join(' '),
  professional_id: id,
  professional: { id, name, title, services_tags: servicesTags.join(', '), city },
});
