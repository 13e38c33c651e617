import { type Context, Hono } from 'hono';
import type { Interactions, Story, StoryGroup } from '../../client/publish/records';
import { ARROW, HEART } from '../../common/stories';
import { type Account, accounts, currentUser, hasSeal, requireUser } from '../accounts/accounts';
import { cityOf } from '../accounts/cities';
import { isBlockedPair } from '../accounts/people';
import { fields, Refusal, text } from '../core/fields';
import { settings } from '../core/settings';
import { Collection } from '../core/store';
import { deleteMedia, mediaAddress, storeProcessed } from '../media/media';
import { processUpload } from '../media/process';
import { answer, datingPerson, hasArrowed, hasLiked, photos, profiles, setLike, shownProfile, toggleArrow } from '../vovovo/profiles';

interface StoryRecord {
  id: number;
  author_sub: string;
  media_key: string;
  media_type: 'image' | 'video';
  caption: string;
  city: string;
  created_at: number;
  /** Who has looked at it, and who gave it a heart. */
  viewers: string[];
  likers: string[];
  /** One of the demo town, which comes again every day: there is always something to see. */
  daily?: true;
}

export const stories = new Collection<StoryRecord>('stories');

const MOST = 4;
const PHOTO_LIMIT = 8 * 1024 * 1024;
const VIDEO_LIMIT = 20 * 1024 * 1024;
const DAY = 24 * 3_600_000;

/** When it was published; the demo town's at the same time today, or yesterday. */
const momentOf = ({ created_at, daily }: StoryRecord) => (daily ? Date.now() - ((Date.now() - created_at) % DAY) : created_at);

const isAlive = (story: StoryRecord) => {
  const author = accounts.get(story.author_sub);
  return !!author && momentOf(story) > Date.now() - settings.storyLife * (hasSeal(author) ? 2 : 1);
};

const storiesOf = (sub: string) => stories.filter((story) => story.author_sub === sub && isAlive(story));

/** What somebody shows now: their stories, or else the main photo of their dating profile. */
function groupFor(viewer: Account | undefined, author: Account): StoryGroup {
  const profile = shownProfile(author.id);
  const isVovovo = !!profile;
  const own = storiesOf(author.id).map((story): Story => {
    const { id, media_key, media_type, caption, city, viewers } = story;
    const seen = !!viewer && viewers.includes(viewer.id);
    return { id, media: mediaAddress(media_key), media_type, caption, city, created_at: momentOf(story), seen, isVovovo, synthetic: false };
  });
  return {
    author_sub: author.id,
    author_name: author.name,
    author_picture: author.picture,
    isMe: author.id === viewer?.id,
    isVovovo,
    vovovoAge: profile?.age ?? null,
    vovovoVerified: !!profile?.verified,
    synthetic: !own.length,
    items: own.length ? own.sort((one, other) => one.created_at - other.created_at) : mainPhoto(viewer, author),
  };
}

function mainPhoto(viewer: Account | undefined, { id: sub, city }: Account): Story[] {
  const profile = shownProfile(sub);
  const photo = profile?.show_in_plaza && photos.find(({ owner_sub }) => owner_sub === sub);
  if (!photo) return [];
  const { id, media_key, created_at } = photo;
  const shown = { media: mediaAddress(media_key), media_type: 'image', caption: profile.tagline, city: profile.city || city } as const;
  const mine = viewer ? signs(hasLiked(viewer.id, sub), hasArrowed(viewer.id, sub)) : [];
  return [{ id: `vovovo-${id}`, vovovoPhotoId: id, ...shown, created_at, seen: true, isVovovo: true, synthetic: true, mine }];
}

const signs = (liked: boolean, arrowed: boolean) => [...(liked ? [HEART] : []), ...(arrowed ? [ARROW] : [])];

function storyOr404(viewer: Account | undefined, id: string) {
  const story = stories.get(Number(id));
  if (!story || !isAlive(story) || isBlockedPair(viewer?.id, story.author_sub)) throw new Refusal(404, 'Este story já saiu do ar.');
  return story;
}

function interactionsFor(viewer: Account | undefined, { author_sub, viewers, likers }: Readonly<StoryRecord>): Interactions {
  const own = viewer?.id === author_sub;
  return {
    views: own ? viewers.length : 0,
    // An arrow goes to the person: those who saw this story and sent one count here.
    counts: { [HEART]: likers.length, [ARROW]: own ? viewers.filter((sub) => hasArrowed(sub, author_sub)).length : 0 },
    mine: viewer && !own ? signs(likers.includes(viewer.id), hasArrowed(viewer.id, author_sub)) : [],
  };
}

function markSeen(story: Readonly<StoryRecord>, { id }: Account) {
  if (id !== story.author_sub && !story.viewers.includes(id)) stories.change(story, { viewers: [...story.viewers, id] });
}

/** Gives a story a heart, and its author a like, or takes them back. */
function toggleHeart(viewer: Account, story: Readonly<StoryRecord>) {
  const author = datingPerson(viewer, story.author_sub);
  const on = !story.likers.includes(viewer.id);
  stories.change(story, { likers: on ? [...story.likers, viewer.id] : story.likers.filter((sub) => sub !== viewer.id) });
  setLike(
    viewer,
    author,
    storiesOf(author.id).some(({ likers }) => likers.includes(viewer.id)),
  );
  const { mine, counts } = interactionsFor(viewer, story);
  return { mine, counts };
}

function removeStory({ id, media_key }: Readonly<StoryRecord>) {
  stories.remove(id);
  deleteMedia(media_key);
}

export function forgetOldStories() {
  for (const story of stories.filter((one) => !isAlive(one))) removeStory(story);
}

/** The photo or video that a request brings, with what is said about it. */
async function readStory(c: Context) {
  const form = await c.req.formData().catch(() => null);
  const file = form?.get('media');
  if (!(file instanceof File)) throw new Refusal(400, 'O arquivo não chegou inteiro. Envie de novo.');
  if (file.size > VIDEO_LIMIT) throw new Refusal(413, 'Vídeo muito grande (máx. 20 MB).');
  const caption = text(200, 'A legenda')(form?.get('caption') ?? '');
  const city = cityOf(String(form?.get('city')))?.slug ?? 'todas';
  const judged = await processUpload(new Uint8Array(await file.arrayBuffer()), ['photo', 'video']);
  if (judged.kind === 'photo' && file.size > PHOTO_LIMIT) throw new Refusal(413, 'Imagem muito grande (máx. 8 MB).');
  return { judged, caption, city };
}

export const storyRoutes = new Hono()
  .get('/api/stories', (c) => {
    const viewer = currentUser(c);
    const authors = new Set([...stories.all().map(({ author_sub }) => author_sub), ...profiles.all().map(({ id }) => id)]);
    const groups = [...authors]
      .map((sub) => accounts.get(sub))
      .filter((author) => author && !author.blocked && !isBlockedPair(viewer?.id, author.id))
      .map((author) => groupFor(viewer, author as Account));
    return c.json({ stories: groups.filter(({ items }) => items.length) });
  })

  .post('/api/stories', async (c) => {
    const author = requireUser(c);
    const { judged, caption, city } = await readStory(c);
    const { key } = await storeProcessed(judged, 'stories', author.id);
    const media_type = judged.kind === 'video' ? 'video' : 'image';
    const told = { author_sub: author.id, caption, city, created_at: Date.now() };
    const { id } = stories.add({ ...told, media_key: key, media_type, viewers: [], likers: [] });
    for (const old of storiesOf(author.id).slice(0, -MOST)) removeStory(old);
    return c.json({ ok: true, id });
  })

  .get('/api/stories/:id/interactions', (c) => {
    const viewer = currentUser(c);
    return c.json(interactionsFor(viewer, storyOr404(viewer, c.req.param('id'))));
  })

  .post('/api/stories/:id/view', (c) => {
    const viewer = requireUser(c);
    markSeen(storyOr404(viewer, c.req.param('id')), viewer);
    return c.body(null, 204);
  })

  .post('/api/stories/:id/react', async (c) => {
    const viewer = requireUser(c);
    const { emoji } = await fields(c, { emoji: text(8) });
    return c.json(
      answer(() => {
        const story = storyOr404(viewer, c.req.param('id'));
        markSeen(story, viewer);
        if (emoji === HEART) return toggleHeart(viewer, story);
        if (emoji !== ARROW) throw new Refusal(400, 'Essa reação não existe aqui.');
        return toggleArrow(viewer, datingPerson(viewer, story.author_sub));
      }),
    );
  })

  .delete('/api/stories/:id', (c) => {
    const me = requireUser(c);
    const story = storyOr404(me, c.req.param('id'));
    if (story.author_sub !== me.id) throw new Refusal(403, 'Só quem publicou pode excluir.');
    removeStory(story);
    return c.json({ ok: true });
  });
