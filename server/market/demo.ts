import { desc } from 'drizzle-orm';
import { DAY_MS } from '../../common/time';
import { db } from '../core/db';
import { events } from '../local/schema';
import { fillCreators } from './creators/demo';
import { boosts } from './schema';
import { fillShops } from './seller/demo';

/** One running boost. The listings come with the posts that announce them. */
export async function fillDemo() {
  await fillShops();
  await fillCreators();
  const event = db.select().from(events).orderBy(desc(events.id)).get();
  if (!event) return;
  const boosted = { kind: 'event', ref_id: String(event.id), title: event.title, owner_sub: event.author_sub } as const;
  db.insert(boosts)
    .values({ ...boosted, views: 1240, target_views: 5000, ends_at: Date.now() + 12 * DAY_MS })
    .run();
}
