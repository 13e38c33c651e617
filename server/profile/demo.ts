import { and, desc, eq, isNull, lt, ne, type SQL } from 'drizzle-orm';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../common/time';
import { updateAccount } from '../accounts/accounts';
import { addFollow } from '../accounts/people';
import { db } from '../core/db';
import { person, town } from '../demo/people';
import { keepScene } from '../demo/scenes';
import { rafts } from '../demo/scenes/beach';
import { chance, type Drawing } from '../demo/scenes/brushes';
import { library, workshop } from '../demo/scenes/life';
import { carnival, churchSquare, mural, nightMarket } from '../demo/scenes/streets';
import { bay, hill, kites, lakeside, river, skyline } from '../demo/scenes/views';
import { pinnedPosts, posts, savedPosts } from '../feed/schema';
import { mediaAddress } from '../media/media';
import { addChannels } from './crossposting/demo';
import { profileVisits } from './schema';

/** The strip of a scene that a cover shows, from `top` down. */
const strip = ({ width, art }: Drawing, top: number): Drawing => ({
  width,
  height: 0.28 * width,
  art: `<g transform="translate(0 ${-top})">${art}</g>`,
});

const COVERS: [Drawing, top: number, ...handles: string[]][] = [
  [river({ light: 'dusk', first: 2, boat: 250 }), 90, 'marina', 'bia', 'wilson'],
  [carnival({ seed: 4 }), 70, 'caio', 'ceica', 'tita'],
  [churchSquare({ festive: true }), 40, 'antonio', 'renata', 'joao', 'tiago'],
  [workshop({}), 32, 'kenji', 'rosa'],
  [library({ seed: 2 }), 92, 'helena', 'davi', 'bruna'],
  [nightMarket({ seed: 3 }), 95, 'socorro', 'edite', 'leandro', 'layla'],
  [mural({}), 95, 'gabi', 'yumi', 'emerson'],
  [rafts({ light: 'dawn' }), 180, 'bruno', 'raissa', 'thais', 'naiara'],
  [bay({ light: 'dawn' }), 85, 'igor', 'jurema', 'nina', 'walmir', 'jaciara'],
  [skyline({ light: 'night', seed: 4 }), 85, 'rafael', 'luana', 'zeca'],
  [lakeside({ light: 'day', pines: true }), 215, 'otavio', 'anelise', 'martim'],
  [hill({ light: 'dusk' }), 205, 'dandara', 'jorge', 'biu'],
  [kites({}), 40, 'silvia', 'lucas'],
];

export async function fillDemo() {
  for (const [scene, top, ...handles] of COVERS) {
    const cover = mediaAddress(await keepScene(strip(scene, top), 'cover'));
    for (const handle of handles) updateAccount(person(handle).id, { cover });
  }
  const people = Object.keys(town).map((handle) => person(handle).id);
  for (const [i, sub] of people.entries()) addCallers(sub, i, people);
  for (const handle of ['marina', 'caio']) keepFavourites(person(handle).id);
  updateAccount(person('silvia').id, { badge_until: Date.now() + 3 * DAY_MS }); // her badge is about to end
  addChannels();
}

/** Neighbours who looked at somebody's profile lately; most of them stay as followers. */
function addCallers(owner_sub: string, seed: number, people: string[]) {
  for (const [i, visitor_sub] of people.entries()) {
    if (visitor_sub === owner_sub || chance(i, seed) > 0.4) continue;
    const viewed_at = Math.round(Date.now() - 90 * HOUR_MS * chance(seed, i) ** 2 - 4 * MINUTE_MS);
    db.insert(profileVisits).values({ owner_sub, visitor_sub, viewed_at }).run();
    if (i > 1 && i % 4) addFollow(visitor_sub, owner_sub); // whom the first two follow is told elsewhere
  }
}

/** Pins the post that most people liked, and saves what others wrote. */
function keepFavourites(account_sub: string) {
  const mostLiked = (whose: SQL | undefined, limit: number) =>
    db
      .select({ id: posts.id })
      .from(posts)
      .where(and(whose, isNull(posts.repost_of), lt(posts.created_at, Date.now() - DAY_MS)))
      .orderBy(desc(posts.like_count))
      .limit(limit)
      .all();
  for (const { id } of mostLiked(eq(posts.author_sub, account_sub), 1)) db.insert(pinnedPosts).values({ account_sub, post_id: id }).run();
  for (const { id } of mostLiked(ne(posts.author_sub, account_sub), 4)) db.insert(savedPosts).values({ account_sub, post_id: id }).run();
}
