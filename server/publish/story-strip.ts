import { and, desc, eq, inArray, type SQL } from 'drizzle-orm';
import { Hono } from 'hono';
import type { Story, StoryGroup } from '../../client/publish/records';
import { MAX_PHOTOS } from '../../common/dating';
import { anybody, currentUser } from '../accounts/access';
import { notMuted } from '../accounts/blocks';
import { shownHandle } from '../accounts/handles';
import { type Account, accounts } from '../accounts/schema';
import { db } from '../core/db';
import { mediaAddress } from '../media/media';
import { mainFirst } from '../vovovo/photos';
import { datingArrows, datingLikes, datingPhotos, datingProfiles, isVerified } from '../vovovo/schema';
import { isShownTo } from '../vovovo/visible';
import { stories, storyViews } from './schema';
import { isLive, isStoryShownTo, MAX_STORIES_PER_AUTHOR } from './stories';
import { reactionSigns } from './story-reactions';

const MAX_PEOPLE_IN_STRIP = 24;

/** Guests get an empty list, in whose place their page invites them to the dating section. */
export const storyStripRoutes = new Hono().get('/api/stories', anybody, (c) => {
  const viewer = currentUser(c);
  const stories = viewer ? groupsFor(viewer, peopleInStrip(viewer, c.req.query('city') ?? 'todas')) : [];
  return c.json<{ stories: StoryGroup[] }>({ stories });
});

/** The viewer; then, while there is room, who has the newest stories in the city, in the country, and the newest dating photos. */
function peopleInStrip(viewer: Account, city: string) {
  const newestAuthors = (where?: SQL) =>
    db
      .select({ sub: stories.author_sub })
      .from(stories)
      .where(and(where, isStoryShownTo(viewer), notMuted(viewer.id, stories.author_sub)))
      .orderBy(desc(stories.id))
      .limit(MAX_PEOPLE_IN_STRIP * MAX_STORIES_PER_AUTHOR)
      .all();
  const newestPhotoOwners = () =>
    db
      .select({ sub: datingPhotos.owner_sub })
      .from(datingPhotos)
      .innerJoin(datingProfiles, eq(datingProfiles.account_sub, datingPhotos.owner_sub))
      .innerJoin(accounts, eq(accounts.id, datingPhotos.owner_sub))
      .where(and(showsPhotoTo(viewer), notMuted(viewer.id, datingPhotos.owner_sub)))
      .orderBy(desc(datingPhotos.id))
      .limit(MAX_PEOPLE_IN_STRIP * MAX_PHOTOS)
      .all();

  const subs = new Set([viewer.id]);
  for (const find of [() => (city === 'todas' ? [] : newestAuthors(eq(stories.city, city))), newestAuthors, newestPhotoOwners]) {
    if (subs.size < MAX_PEOPLE_IN_STRIP) for (const { sub } of find()) subs.add(sub);
  }
  return [...subs].slice(0, MAX_PEOPLE_IN_STRIP);
}

const showsPhotoTo = ({ id }: Account) => and(isShownTo(id), eq(datingProfiles.show_in_plaza, true));

/** What each of these people shows now: their stories, or else the main photo of their dating profile. */
function groupsFor(viewer: Account, subs: string[]): StoryGroup[] {
  const people = db
    .select({
      sub: accounts.id,
      name: accounts.name,
      handle: shownHandle,
      picture: accounts.picture,
      age: datingProfiles.age,
      verified: isVerified,
    })
    .from(accounts)
    .leftJoin(datingProfiles, and(eq(datingProfiles.account_sub, accounts.id), isShownTo(viewer.id)))
    .where(and(inArray(accounts.id, subs), eq(accounts.blocked, false)))
    .all();
  const live = db
    .select({ story: stories, seenBy: storyViews.viewer_sub })
    .from(stories)
    .leftJoin(storyViews, and(eq(storyViews.story_id, stories.id), eq(storyViews.viewer_sub, viewer.id)))
    .where(and(inArray(stories.author_sub, subs), isLive(), isStoryShownTo(viewer)))
    .orderBy(stories.created_at, stories.id)
    .all();
  const withoutStory = subs.filter((sub) => !live.some(({ story }) => story.author_sub === sub));
  const photos = photosFor(viewer, withoutStory);

  return people
    .map(({ sub, name, handle, picture, age, verified }): StoryGroup => {
      const isVovovo = age !== null;
      const own = live.flatMap(({ story: { id, author_sub, media_key, media_type, caption, city, created_at }, seenBy }) =>
        author_sub === sub
          ? { id, media: mediaAddress(media_key), media_type, caption, city, created_at, seen: !!seenBy, isVovovo, synthetic: false }
          : [],
      );
      const mainPhoto = photos.find(({ owner }) => owner === sub)?.item;
      return {
        author_sub: sub,
        author_name: name,
        author_handle: own.length ? handle : null,
        author_picture: picture,
        isMe: sub === viewer.id,
        isVovovo,
        vovovoAge: age,
        vovovoVerified: verified,
        synthetic: !own.length,
        items: mainPhoto ? [mainPhoto] : own,
      };
    })
    .filter(({ items }) => items.length);
}

/** These people's dating photos in the form of stories, the main one first. */
function photosFor(viewer: Account, subs: string[]): { owner: string; item: Story }[] {
  if (!subs.length) return [];
  const fromViewer = (table: typeof datingLikes) => and(eq(table.from_sub, viewer.id), eq(table.to_sub, datingPhotos.owner_sub));
  const rows = db
    .select({
      photo: datingPhotos,
      caption: datingProfiles.tagline,
      city: datingProfiles.city,
      homeCity: accounts.city,
      likedAt: datingLikes.created_at,
      arrowedAt: datingArrows.created_at,
    })
    .from(datingPhotos)
    .innerJoin(datingProfiles, eq(datingProfiles.account_sub, datingPhotos.owner_sub))
    .innerJoin(accounts, eq(accounts.id, datingPhotos.owner_sub))
    .leftJoin(datingLikes, fromViewer(datingLikes))
    .leftJoin(datingArrows, fromViewer(datingArrows))
    .where(and(inArray(datingPhotos.owner_sub, subs), showsPhotoTo(viewer)))
    .orderBy(datingPhotos.owner_sub, ...mainFirst)
    .all();
  return rows.map(({ photo, caption, city, homeCity, likedAt, arrowedAt }) => ({
    owner: photo.owner_sub,
    item: {
      id: `vovovo-${photo.id}`,
      vovovoPhotoId: photo.id,
      media: mediaAddress(photo.media_key),
      media_type: 'image',
      caption,
      city: city || homeCity,
      created_at: photo.created_at,
      seen: true,
      isVovovo: true,
      synthetic: true,
      mine: reactionSigns(!!likedAt, !!arrowedAt),
    },
  }));
}
