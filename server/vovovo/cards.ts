import { eq, inArray, sql } from 'drizzle-orm';
import type { VovovoCard, VovovoPerfil } from '../../client/vovovo/records';
import { cityOf } from '../accounts/cities';
import { type Account, accounts } from '../accounts/schema';
import { db } from '../core/db';
import { kmBetweenCities } from '../map/cities';
import { mediaAddress } from '../media/media';
import { isOnline } from '../realtime/presence';
import { mainFirst } from './photos';
import { datingArrows, datingLikes, datingPhotos, datingProfiles, isVerified } from './schema';

const exists = (table: typeof datingLikes, from: unknown, to: unknown) =>
  sql<boolean>`exists (select 1 from ${table} as r where r.from_sub = ${from} and r.to_sub = ${to})`.mapWith(Boolean);

/** Where the viewer stands: people are as far away as their city is from that one, for nobody's own position is known. */
export const homeOf = (viewer: Account, ownProfile: VovovoPerfil | null) => ownProfile?.city || viewer.city;

/** These people as one viewer sees them, in the order given. Whether they may be shown at all is for the caller's query to say. */
export function cardsFor(viewer: Account, ownProfile: VovovoPerfil | null, subs: string[]): VovovoCard[] {
  if (!subs.length) return [];
  const home = homeOf(viewer, ownProfile);
  const ownInterests = new Set(ownProfile?.interests.map((tag) => tag.toLowerCase()));
  const photos = db
    .select()
    .from(datingPhotos)
    .where(inArray(datingPhotos.owner_sub, subs))
    .orderBy(...mainFirst)
    .all();
  const rows = db
    .select({
      profile: datingProfiles,
      verified: isVerified,
      name: accounts.name,
      picture: accounts.picture,
      liked: exists(datingLikes, viewer.id, accounts.id),
      arrowed: exists(datingArrows, viewer.id, accounts.id),
      arrowsBack: exists(datingArrows, accounts.id, viewer.id),
    })
    .from(datingProfiles)
    .innerJoin(accounts, eq(accounts.id, datingProfiles.account_sub))
    .where(inArray(datingProfiles.account_sub, subs))
    .all();
  const cards = rows.map(({ profile, verified, name, picture, liked, arrowed, arrowsBack }): VovovoCard => {
    const { account_sub: sub, age, shown_city: city, intent, interests, like_count, tagline, bio, work } = profile;
    const own = photos.flatMap(({ owner_sub, media_key }) => (owner_sub === sub ? mediaAddress(media_key) : []));
    const km = kmBetweenCities(home, city);
    return {
      ...{ sub, name, age, city, intent, interests, tagline, bio, work },
      verified,
      photo: own[0] ?? picture,
      photos: own,
      cityName: cityOf(city)?.name ?? '',
      region: cityOf(city)?.uf ?? '',
      km: km ? Math.round(km) : null,
      commonInterests: interests.filter((tag) => ownInterests.has(tag.toLowerCase())),
      online: isOnline(sub),
      matchComigo: arrowed && arrowsBack,
      flechouParaMim: arrowsBack,
      curtidaPorMim: liked,
      flechadaPorMim: arrowed,
      curtidas: like_count,
    };
  });
  const order = new Map(subs.map((sub, place) => [sub, place]));
  return cards.sort((one, other) => (order.get(one.sub) ?? 0) - (order.get(other.sub) ?? 0));
}
