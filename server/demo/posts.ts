import { accounts } from '../accounts/accounts';
import { comments, posts as feed } from '../feed/posts';
import { mediaAddress } from '../media/media';
import { newPost } from '../publish/new-post';
import { keepAnnounced } from './announced';
import { keepClip, keepNote } from './clips';
import { person } from './people';
import { keepScene } from './scenes';
import { chance } from './scenes/brushes';
import type { Entry } from './texts/entry';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

/** Publishes what people wrote in texts/, with their pictures, clips and voice notes. */
export async function posts() {
  // These draw their pictures as they load, which only a town without posts needs.
  const { entries } = await import('./texts');
  const files = await keepAllFiles(entries);
  const times = publicationTimes(entries.length);
  const named = new Map<string, number>();

  // The oldest first: the feed is ordered by number.
  for (const [i, entry] of [...entries.entries()].reverse()) {
    const { by, photos, clip, note, poll, name, shares, loved, resolved, talk = [], ...written } = entry;
    const author = person(by);
    const created_at = times[i] ?? 0;
    const repost_of = shares ? named.get(shares) : null;
    if (repost_of === undefined) throw new Error(`${by} shares "${shares}" before it is published.`);
    const likers = somePeople(Math.ceil(loved * settled(created_at)), i);
    const post = feed.add(
      newPost({
        city: author.city,
        ...written,
        ...files.get(entry),
        ...keepAnnounced(entry, { author, created_at, photo: files.get(entry)?.image_r2_key, likers }),
        author_sub: author.id,
        created_at,
        resolved_at: resolved ? momentAfter(created_at, 0.9) : null,
        repost_of,
        likers,
        views: Math.round(likers.length * (9 + 30 * chance(i, 4)) + 12 * chance(i, 5)),
      }),
    );
    if (name) named.set(name, post.id);
    if (poll) feed.change(post, { poll: { id: post.id, ...pollOf(poll, i) } });
    const best_comment_id = addTalk(post.id, created_at, talk);
    if (best_comment_id) feed.change(post, { best_comment_id });
  }
}

type Files = Awaited<ReturnType<typeof keepFiles>>;

/** Eight posts at a time keep the machine busy; all at once would stand in each other's way. What takes longest goes first. */
async function keepAllFiles(entries: Entry[]) {
  const files = new Map<Entry, Files>();
  const plays = ({ clip, note }: Entry) => Boolean(clip || note);
  const left = [...entries.filter(plays), ...entries.filter((entry) => !plays(entry))];
  const lane = async () => {
    for (let next = left.shift(); next; next = left.shift()) files.set(next, await keepFiles(next));
  };
  await Promise.all(Array.from({ length: 8 }, lane));
  return files;
}

async function keepFiles({ photos = [], clip, note }: Entry) {
  if (clip) return { media_type: 'video' as const, image_r2_key: await keepClip(clip) };
  if (note) {
    const { key, seconds } = await keepNote(note);
    return { media_type: 'audio' as const, image_r2_key: key, audio_duracao: seconds };
  }
  const keys = await Promise.all(photos.map((photo) => keepScene(photo)));
  return keys.length ? { media_type: 'image' as const, image_r2_key: keys[0], images: keys.map(mediaAddress) } : {};
}

/** From the newest to the oldest, over ten days: every few minutes at first, and hardly any while the town sleeps. */
function publicationTimes(count: number) {
  const span = 8 * 24 * HOUR; // awake
  let time = Date.now() - 2 * MINUTE;
  return Array.from({ length: count }, (_, i) => {
    time -= span * (((i + 1) / count) ** 1.7 - (i / count) ** 1.7);
    if (Date.now() - time > 3 * HOUR && new Date(time).getHours() < 5) time -= 5 * HOUR;
    return Math.round(time - MINUTE * chance(i));
  });
}

/** How much of its echo a post has had by now: nearly all of it after some hours. */
const settled = (created: number) => Math.min(1, 0.45 + (Date.now() - created) / (5 * HOUR));

/** A moment between then and now, and not more than a day later. */
const momentAfter = (then: number, part: number) => Math.round(then + part * Math.min(Date.now() - then, 20 * HOUR));

const somePeople = (count: number, seed: number) =>
  accounts
    .all()
    .map(({ id }, i) => ({ id, draw: chance(i, seed) }))
    .sort((one, other) => one.draw - other.draw)
    .slice(0, count)
    .map(({ id }) => id);

function pollOf([question, ...options]: NonNullable<Entry['poll']>, seed: number) {
  const people = somePeople(24 + Math.round(14 * chance(seed)), seed + 1);
  const voters: Record<string, number> = {};
  let until = 0;
  options.forEach(([, share], option) => {
    const from = until;
    until += (share * people.length) / 100;
    for (const voter of people.slice(Math.round(from), Math.round(until))) voters[voter] = option + 1;
  });
  return { question, options: options.map(([text], option) => ({ id: option + 1, text })), voters };
}

/** Adds a conversation to a post and gives the number of its best answer. */
function addTalk(post_id: number, posted: number, talk: string[]) {
  let best: number | null = null;
  let above: number | null = null;
  talk.forEach((line, i) => {
    const [, mark, handle = '', body = ''] = /^(> |★ )?(\w+): (.*)$/s.exec(line) ?? [];
    const { id } = comments.add({
      post_id,
      parent_id: mark === '> ' ? above : null,
      author_sub: person(handle).id,
      created_at: momentAfter(posted, ((i + 1) / (talk.length + 1)) ** 1.5),
      body,
      sticker_key: null,
      likers: somePeople(Math.floor(9 * chance(i, post_id) ** 2), post_id + i),
      views: Math.round(20 + 90 * chance(i, post_id)),
      shares: 0,
    });
    if (mark !== '> ') above = id;
    if (mark === '★ ') best = id;
  });
  return best;
}
