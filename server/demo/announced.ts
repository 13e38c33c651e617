/*
 * Turns the optional market, professional and event parts of a demo entry into records in their
 * stores and hands back the new ids, with null for each part that the entry lacks. Author, time,
 * photo and likers are taken from the post, so that the records agree with it.
 */
import type { Account } from '../accounts/accounts';
import { events } from '../local/events';
import { professionals } from '../local/professionals';
import { listings } from '../market/listings';
import type { Entry } from './texts/entry';

const DAY = 24 * 3_600_000;

interface Origin {
  author: Account;
  created_at: number;
  photo?: string | null;
  /** Who likes the post. */
  likers: string[];
}

/** Makes the records that a post announces, and gives their numbers for the post. */
export function keepAnnounced({ market, professional, event, body, city: shownIn }: Entry, { author, created_at, photo, likers }: Origin) {
  // Only null or undefined falls back to the author's city.
  const city = shownIn ?? author.city;
  // In each record the entry's own fields are spread last, so they replace the defaults written
  // before them.
  return {
    market: market
      ? listings.add({
          body,
          city,
          condition: 'Usado',
          status: 'ativo',
          image_r2_key: photo ?? null,
          created_at,
          views: likers.length * 7,
          boosted: false,
          seller_sub: author.id,
          ends_at: created_at + 30 * DAY,
          canal: null,
          ...market,
        }).id
      : null,
    professional: professional
      ? professionals.add({ sub: author.id, isCompany: false, neighborhood: author.address, city, bio: body, ...professional }).id
      : null,
    event: event
      ? events.add({ city, lat: null, lng: null, description: body, author_sub: author.id, interested: likers, checkins: [], ...event }).id
      : null,
  };
}
