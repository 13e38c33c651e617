import { eq } from 'drizzle-orm';
import { startOfBrazilianDay } from '../../../common/dates';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../../common/time';
import type { Account } from '../../accounts/schema';
import { db } from '../../core/db';
import { keepClip, keepNote } from '../../demo/clips';
import { person, town } from '../../demo/people';
import { keepScene } from '../../demo/scenes';
import { chance } from '../../demo/scenes/brushes';
import { adRow, announcementOf } from '../../local/professionals/ad-row';
import { events, professionals } from '../../local/schema';
import { listings } from '../../market/schema';
import { createComment } from '../posts/comments';
import { createPost, type NewPost } from '../posts/create';
import { commentLikes, pollOptions, pollVotes, postLikes, posts } from '../schema';
import { entries } from './texts';
import type { Entry } from './texts/entry';

/** Publishes what people wrote in texts/, with their pictures, clips and voice notes. */
export async function addPosts() {
  const files = await keepAllFiles(entries);
  const times = publicationTimes(entries.length);
  const named = new Map<string, number>();

  // The oldest first: the feed is ordered by number.
  for (const [i, entry] of [...entries.entries()].reverse()) {
    const { by, photos, clip, note, poll, name, shares, loved, resolved, market, professional, event, talk = [], ...written } = entry;
    const author = person(by);
    const created_at = times[i] ?? 0;
    const repost_of = shares ? named.get(shares) : null;
    if (repost_of === undefined) throw new Error(`${by} shares "${shares}" before it is published.`);
    const likers = somePeople(Math.ceil(loved * settled(created_at)), i);
    const [question = '', ...options] = poll ?? [];
    const { id } = createPost({
      city: author.city,
      ...written,
      ...files.get(entry),
      ...addAnnounced(entry, { author, created_at, photo: files.get(entry)?.files?.[0], likers }),
      author_sub: author.id,
      created_at,
      resolved_at: resolved ? momentAfter(created_at, 0.9) : null,
      repost_of,
      views: Math.round(likers.length * (9 + 30 * chance(i, 4)) + 12 * chance(i, 5)),
      poll: poll && { question, options: options.map(([text]) => text) },
    });
    for (const account_sub of likers) db.insert(postLikes).values({ post_id: id, account_sub, created_at }).run();
    if (name) named.set(name, id);
    if (poll) addVotes(id, options, i);
    addTalk(id, created_at, talk);
  }
}

type Files = Awaited<ReturnType<typeof keepFiles>>;

/** Eight posts at a time keep the machine busy; all at once would stand in each other's way. What takes longest goes first. */
async function keepAllFiles(entries: Entry[]) {
  const files = new Map<Entry, Files>();
  const plays = ({ clip, note }: Entry) => Boolean(clip || note);
  const left = [...entries.filter(plays), ...entries.filter((entry) => !plays(entry))];
  const worker = async () => {
    for (let next = left.shift(); next; next = left.shift()) files.set(next, await keepFiles(next));
  };
  await Promise.all(Array.from({ length: 8 }, worker));
  return files;
}

async function keepFiles({ photos = [], clip, note }: Entry) {
  if (clip) return { media_type: 'video' as const, files: [await keepClip(clip)] };
  if (note) {
    const { key, seconds } = await keepNote(note);
    return { media_type: 'audio' as const, files: [key], audio_duracao: seconds };
  }
  const keys = await Promise.all(photos.map((photo) => keepScene(photo)));
  return keys.length ? { media_type: 'image' as const, files: keys } : {};
}

/** From the newest to the oldest, over ten days: every few minutes at first, and hardly any while the town sleeps. */
function publicationTimes(count: number) {
  const span = 8 * DAY_MS; // awake
  let time = Date.now() - 2 * MINUTE_MS;
  return Array.from({ length: count }, (_, i) => {
    time -= span * (((i + 1) / count) ** 1.7 - (i / count) ** 1.7);
    if (Date.now() - time > 3 * HOUR_MS && time - startOfBrazilianDay(time) < 5 * HOUR_MS) time -= 5 * HOUR_MS;
    return Math.round(time - MINUTE_MS * chance(i));
  });
}

/** How much of its echo a post has had by now: nearly all of it after some hours. */
const settled = (created: number) => Math.min(1, 0.45 + (Date.now() - created) / (5 * HOUR_MS));

/** A moment between then and now, and not more than a day later. */
const momentAfter = (then: number, part: number) => Math.round(then + part * Math.min(Date.now() - then, 20 * HOUR_MS));

let townSubs: string[] | undefined;

function somePeople(count: number, seed: number) {
  townSubs ??= Object.keys(town).map((handle) => person(handle).id);
  return townSubs
    .map((sub, i) => ({ sub, draw: chance(i, seed) }))
    .sort((one, other) => one.draw - other.draw)
    .slice(0, count)
    .map(({ sub }) => sub);
}

interface Origin {
  author: Account;
  created_at: number;
  photo?: string;
  /** Who likes the post. */
  likers: string[];
}

/** Makes the record that a post announces, and gives the post's columns that name it. */
function addAnnounced(entry: Entry, { author, created_at, photo, likers }: Origin): Partial<NewPost> {
  const { market, professional, event, body, city = author.city } = entry;
  if (market) {
    const usual = { body, city, condition: 'Usado', image_r2_key: photo, created_at, ends_at: created_at + 30 * DAY_MS } as const;
    const { id } = db
      .insert(listings)
      .values({ seller_sub: author.id, views: likers.length * 7, ...usual, ...market })
      .returning()
      .get();
    return { listing_id: id, subject: market.title };
  }
  if (professional) {
    const ad = db
      .insert(professionals)
      .values(adRow({ sub: author.id, neighborhood: author.address, city, bio: body, ...professional }))
      .returning()
      .get();
    return announcementOf(ad);
  }
  if (!event) return {};
  const { id } = db
    .insert(events)
    .values({ city, description: body, author_sub: author.id, ...event })
    .returning()
    .get();
  return { event_id: id, subject: event.title };
}

function addVotes(poll_id: number, shares: [text: string, percent: number][], seed: number) {
  const people = somePeople(24 + Math.round(14 * chance(seed)), seed + 1);
  const options = db.select().from(pollOptions).where(eq(pollOptions.poll_id, poll_id)).orderBy(pollOptions.id).all();
  let until = 0;
  for (const [i, { id: option_id }] of options.entries()) {
    const from = until;
    until += ((shares[i]?.[1] ?? 0) * people.length) / 100;
    for (const account_sub of people.slice(Math.round(from), Math.round(until))) {
      db.insert(pollVotes).values({ poll_id, account_sub, option_id }).run();
    }
  }
}

/** Adds the comments under a post. */
function addTalk(post_id: number, posted: number, talk: string[]) {
  let above: number | null = null;
  for (const [i, line] of talk.entries()) {
    const [, mark, handle = '', body = ''] = /^(> |★ )?(\w+): (.*)$/s.exec(line) ?? [];
    const { id } = createComment({
      post_id,
      parent_id: mark === '> ' ? above : null,
      author_sub: person(handle).id,
      created_at: momentAfter(posted, ((i + 1) / (talk.length + 1)) ** 1.5),
      body,
      views: Math.round(20 + 90 * chance(i, post_id)),
    });
    for (const account_sub of somePeople(Math.floor(9 * chance(i, post_id) ** 2), post_id + i)) {
      db.insert(commentLikes).values({ comment_id: id, account_sub }).run();
    }
    if (mark !== '> ') above = id;
    if (mark === '★ ') db.update(posts).set({ best_comment_id: id }).where(eq(posts.id, post_id)).run();
  }
}
