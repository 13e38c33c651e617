import { sql } from 'drizzle-orm';
import { type AnySQLiteColumn, check, index, integer, primaryKey, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import type { CreatorCard, Post, ProfessionalCard, StoreCard } from '../../client/feed/records';
import { accountRef, accounts, optionalAccountRef } from '../accounts/schema';
import { bool, createdAt, serialId } from '../core/columns';
import { searchIndex } from '../core/search';
import { countRows, SchemaSql } from '../core/triggers';
import { events, professionals } from '../local/schema';
import { listings } from '../market/schema';
import { media } from '../media/schema';

export const posts = sqliteTable(
  'posts',
  {
    id: serialId(),
    author_sub: accountRef(),
    /** The partner channel that published it. */
    source_name: text(),
    /** A slug, or "todas" for the whole country. */
    city: text().notNull().default('todas'),
    created_at: createdAt(),
    kind: text().$type<Post['kind']>().notNull().default('post'),
    neighborhood: text().notNull().default(''),
    body: text().notNull().default(''),
    /** What else a search finds it by: its poll's question, or the title of what it announces. */
    subject: text().notNull().default(''),
    /** What its files are; they are in `postFiles`. */
    media_type: text().$type<NonNullable<Post['media_type']>>(),
    recado_tema: text(),
    audio_duracao: integer(),
    sensitive: text({ mode: 'json' }).$type<string[]>().notNull().default([]),
    /** No foreign key: the number outlives the original, so that the card can say that it is gone. */
    repost_of: integer(),
    resolved_at: integer(),
    best_comment_id: integer().references((): AnySQLiteColumn => comments.id, { onDelete: 'set null' }),

    // At most one of these: the thing that the post announces.
    listing_id: integer().references(() => listings.id, { onDelete: 'set null' }),
    professional_id: integer().references(() => professionals.id, { onDelete: 'set null' }),
    professional: text({ mode: 'json' }).$type<ProfessionalCard>(),
    event_id: integer().references(() => events.id, { onDelete: 'set null' }),
    trazi_store: text({ mode: 'json' }).$type<StoreCard>(),
    blg_creator: text({ mode: 'json' }).$type<CreatorCard>(),
    /** Which of them it is, so that one index serves all their tabs. */
    announces: text({ enum: ['listing', 'professional', 'event', 'store', 'creator'] }).generatedAlwaysAs(
      sql`case when listing_id then 'listing' when professional_id then 'professional' when event_id then 'event' when trazi_store is not null then 'store' when blg_creator is not null then 'creator' end`,
    ),

    views: integer().notNull().default(0),
    like_count: integer().notNull().default(0),
    comment_count: integer().notNull().default(0),
    /** The people other than its author who have commented: one person's hundred comments make no post the talk of the town. */
    talker_count: integer().notNull().default(0),
    /** Cleared by a job after a week, which keeps old posts out of the trending indexes. */
    is_recent: bool(true),
  },
  // An index ends in the row's id, so each of these lists its posts by age. A list has one for the country and one for a city.
  (t) => [
    index('posts_city').on(t.city),
    index('posts_author').on(t.author_sub),
    index('posts_shares').on(t.author_sub).where(sql`repost_of is not null`),
    index('posts_original').on(t.repost_of).where(sql`repost_of is not null`),
    index('posts_created').on(t.created_at, t.city),
    index('posts_kind').on(t.kind),
    index('posts_kind_city').on(t.kind, t.city),
    index('posts_media').on(t.media_type).where(sql`media_type is not null`),
    index('posts_media_city').on(t.media_type, t.city).where(sql`media_type is not null`),
    index('posts_announces').on(t.announces).where(sql`announces is not null`),
    index('posts_announces_city').on(t.announces, t.city).where(sql`announces is not null`),
    index('posts_likes').on(t.like_count),
    index('posts_recent').on(t.created_at).where(sql`is_recent`),
    index('posts_recent_author').on(t.author_sub, t.created_at).where(sql`is_recent`),
    index('posts_recent_likes').on(t.like_count).where(sql`is_recent`),
    index('posts_recent_likes_city').on(t.city, t.like_count).where(sql`is_recent`),
    index('posts_recent_talkers').on(t.talker_count).where(sql`is_recent`),
    index('posts_recent_talkers_city').on(t.city, t.talker_count).where(sql`is_recent`),
    index('posts_best_comment').on(t.best_comment_id).where(sql`best_comment_id is not null`),
    index('posts_listing').on(t.listing_id).where(sql`listing_id is not null`),
    index('posts_professional').on(t.professional_id).where(sql`professional_id is not null`),
    index('posts_event').on(t.event_id).where(sql`event_id is not null`),
  ],
);

export type PostRow = typeof posts.$inferSelect;

const UNTOUCHED = `"posts".like_count = 0 AND "posts".comment_count = 0
      AND NOT EXISTS (SELECT 1 FROM "posts" AS shares WHERE shares.repost_of = "posts".id)`;

/**
 * The condition of every change of a post's words: nobody has liked, answered or shared it. Afterwards they stay, or people's names
 * would stand under what somebody else has put there since.
 */
export const isUntouched = sql.raw(UNTOUCHED);

/** The post that announces a listing says what the listing says, and is found by it. */
export const announcementText = new SchemaSql([
  `CREATE TRIGGER "listings_announcement" AFTER UPDATE OF title, body, city ON "listings" BEGIN
    UPDATE "posts" SET city = new.city WHERE listing_id = new.id;
    UPDATE "posts" SET subject = new.title, body = new.body WHERE listing_id = new.id AND ${UNTOUCHED}; END;`,
]);

/** Written as the partial indexes have it, or SQLite would not use them. */
export const isRecentPost = sql`${posts.is_recent}`;

export const postSearch = searchIndex('post_search', [posts.body, posts.subject]);

/** The post that a row belongs to: the row is deleted with it. */
const postRef = () =>
  integer()
    .notNull()
    .references(() => posts.id, { onDelete: 'cascade' });

/** A post's photos in their order, or its one clip or recording. */
export const postFiles = sqliteTable(
  'post_files',
  {
    post_id: postRef(),
    position: integer().notNull(),
    media_key: text()
      .notNull()
      .references(() => media.key, { onDelete: 'cascade' }),
  },
  (t) => [primaryKey({ columns: [t.post_id, t.position] }), index('post_files_media').on(t.media_key)],
);

export const postLikes = sqliteTable('post_likes', { post_id: postRef(), account_sub: accountRef(), created_at: createdAt() }, (t) => [
  primaryKey({ columns: [t.post_id, t.account_sub] }),
  index('post_likes_account').on(t.account_sub),
]);

export const postLikeCounter = countRows(posts.like_count, postLikes.post_id);

/** Who has been counted in a post's `views`: an account, or a guest's browser. */
export const postViews = sqliteTable(
  'post_views',
  { post_id: postRef(), account_sub: text().references(() => accounts.id, { onDelete: 'cascade' }), browser: text() },
  (t) => [
    uniqueIndex('post_views_account').on(t.account_sub, t.post_id),
    uniqueIndex('post_views_browser').on(t.post_id, t.browser),
    check('post_views_reader', sql`(account_sub is null) <> (browser is null)`),
  ],
);

export const savedPosts = sqliteTable('saved_posts', { account_sub: accountRef(), post_id: postRef(), created_at: createdAt() }, (t) => [
  primaryKey({ columns: [t.account_sub, t.post_id] }),
  index('saved_posts_account').on(t.account_sub),
  index('saved_posts_post').on(t.post_id),
]);

/** The post at the top of somebody's profile. */
export const pinnedPosts = sqliteTable('pinned_posts', { account_sub: accountRef().primaryKey(), post_id: postRef().unique() });

/** What a reader finds wrong with a post. It is open until staff resolves it, whoever has left since. */
export const postReports = sqliteTable(
  'post_reports',
  {
    id: serialId(),
    post_id: postRef(),
    reporter_sub: optionalAccountRef(),
    reason: text({ enum: ['spam', 'ofensas', 'golpe', 'outro'] }).notNull(),
    /** The post's words as the reader saw them: what it announces can be rewritten. */
    said: text().notNull(),
    created_at: createdAt(),
    resolved_at: integer(),
  },
  (t) => [
    uniqueIndex('post_reports_open').on(t.reporter_sub, t.post_id).where(sql`resolved_at is null`),
    index('post_reports_pending').on(t.created_at).where(sql`resolved_at is null`),
    index('post_reports_post').on(t.post_id),
    index('post_reports_reporter').on(t.reporter_sub),
  ],
);

/** What the staff have removed. Its files are gone. */
export const deletedPosts = sqliteTable(
  'deleted_posts',
  {
    /** The post's own. */
    id: integer().primaryKey(),
    author_sub: accountRef(),
    post: text({ mode: 'json' }).$type<PostRow>().notNull(),
    deleted_by: optionalAccountRef(),
    reason: text().notNull(),
    deleted_at: createdAt(),
  },
  (t) => [index('deleted_posts_author').on(t.author_sub), index('deleted_posts_by').on(t.deleted_by)],
);

/** Not by its author. Whoever of the staff it was may have left since. */
export const isRemovedByStaff = sql`${deletedPosts.deleted_by} is not ${deletedPosts.author_sub}`;

/** A poll goes by the number of its post. */
export const polls = sqliteTable('polls', { post_id: postRef().primaryKey(), question: text().notNull() });

const pollRef = () =>
  integer()
    .notNull()
    .references(() => polls.post_id, { onDelete: 'cascade' });

export const pollOptions = sqliteTable(
  'poll_options',
  { id: serialId(), poll_id: pollRef(), text: text().notNull(), vote_count: integer().notNull().default(0) },
  (t) => [index('poll_options_poll').on(t.poll_id)],
);

export const pollVotes = sqliteTable(
  'poll_votes',
  {
    poll_id: pollRef(),
    account_sub: accountRef(),
    option_id: integer()
      .notNull()
      .references(() => pollOptions.id, { onDelete: 'cascade' }),
  },
  (t) => [
    primaryKey({ columns: [t.poll_id, t.account_sub] }),
    index('poll_votes_account').on(t.account_sub),
    index('poll_votes_option').on(t.option_id),
  ],
);

export const voteCounter = countRows(pollOptions.vote_count, pollVotes.option_id);

export const comments = sqliteTable(
  'comments',
  {
    id: serialId(),
    post_id: postRef(),
    /** The comment that this one answers. */
    parent_id: integer().references((): AnySQLiteColumn => comments.id, { onDelete: 'set null' }),
    author_sub: accountRef(),
    created_at: createdAt(),
    body: text().notNull().default(''),
    /** Of the open set, or a media key. */
    sticker_key: text(),
    like_count: integer().notNull().default(0),
    views: integer().notNull().default(0),
    shares: integer().notNull().default(0),
  },
  (t) => [
    index('comments_post').on(t.post_id),
    index('comments_talker').on(t.post_id, t.author_sub),
    index('comments_parent').on(t.parent_id).where(sql`parent_id is not null`),
    index('comments_author').on(t.author_sub, t.created_at),
    index('comments_sticker').on(t.sticker_key).where(sql`sticker_key is not null`),
  ],
);

export type CommentRow = typeof comments.$inferSelect;

export const commentCounter = countRows(posts.comment_count, comments.post_id);

const changeTalkers = (event: 'INSERT' | 'DELETE', row: 'new' | 'old', sign: '+' | '-') =>
  `CREATE TRIGGER posts_talker_count_${event.toLowerCase()} AFTER ${event} ON comments
    WHEN NOT EXISTS (SELECT 1 FROM comments WHERE post_id = ${row}.post_id AND author_sub = ${row}.author_sub AND id <> ${row}.id)
    BEGIN UPDATE posts SET talker_count = talker_count ${sign} 1 WHERE id = ${row}.post_id AND author_sub <> ${row}.author_sub; END;`;

export const talkerCounter = new SchemaSql([
  `UPDATE posts SET talker_count =
    (SELECT count(DISTINCT author_sub) FROM comments WHERE post_id = posts.id AND author_sub <> posts.author_sub);`,
  changeTalkers('INSERT', 'new', '+'),
  changeTalkers('DELETE', 'old', '-'),
]);

export const commentLikes = sqliteTable(
  'comment_likes',
  {
    comment_id: integer()
      .notNull()
      .references(() => comments.id, { onDelete: 'cascade' }),
    account_sub: accountRef(),
  },
  (t) => [primaryKey({ columns: [t.comment_id, t.account_sub] }), index('comment_likes_account').on(t.account_sub)],
);

export const commentLikeCounter = countRows(comments.like_count, commentLikes.comment_id);

/** How much somebody wrote in the last week. Who wrote nothing has no row. */
export const weeklyActivity = sqliteTable(
  'weekly_activity',
  {
    account_sub: accountRef().primaryKey(),
    /** The account's own. */
    city: text().notNull(),
    posts: integer().notNull(),
    comments: integer().notNull(),
    total: integer().notNull(),
    /** When the oldest thing counted turns a week old. */
    recount_at: integer().notNull(),
  },
  (t) => [
    index('weekly_activity_total').on(t.total),
    index('weekly_activity_city').on(t.city, t.total),
    index('weekly_activity_recount').on(t.recount_at),
  ],
);

/** How often one reader or one address has been counted for one thing on one day. */
export const showings = sqliteTable(
  'showings',
  {
    /** Days since 1970. */
    day: integer().notNull(),
    /** Digest of the thing and the reader or address. */
    digest: text().notNull(),
    count: integer().notNull(),
  },
  (t) => [primaryKey({ columns: [t.day, t.digest] })],
);

export const invites = sqliteTable(
  'invites',
  {
    id: serialId(),
    /** What its link carries. */
    code: text().notNull().unique(),
    inviter_sub: accountRef().unique(),
    accepted_count: integer().notNull().default(0),
  },
  (t) => [index('invites_accepted').on(t.accepted_count)],
);

/** An account that was made through an invitation. */
export const acceptedInvites = sqliteTable(
  'accepted_invites',
  {
    newcomer_sub: accountRef().primaryKey(),
    invite_id: integer()
      .notNull()
      .references(() => invites.id, { onDelete: 'cascade' }),
  },
  (t) => [index('accepted_invites_invite').on(t.invite_id)],
);

export const acceptedInviteCounter = countRows(invites.accepted_count, acceptedInvites.invite_id);

/** When something that the staff entered is shown; `isOnAir` is its condition. */
const airTime = () => ({ starts_at: integer().notNull(), ends_at: integer().notNull(), active: bool(true) });

/** A paid announcement in the feed. */
export const ads = sqliteTable(
  'ads',
  {
    id: serialId(),
    title: text().notNull(),
    body: text().notNull(),
    link: text().notNull(),
    city: text().notNull(),
    amount_cents: integer().notNull(),
    ...airTime(),
  },
  (t) => [index('ads_city').on(t.city, t.ends_at)],
);

/** What the network itself announces in the feed. */
export const promotions = sqliteTable('promotions', {
  id: text().primaryKey(),
  titulo: text().notNull(),
  texto: text().notNull(),
  href: text().notNull(),
  cta: text().notNull(),
  icone: text().notNull(),
  kicker: text().notNull(),
});

/** A sponsor. */
export const brands = sqliteTable(
  'brands',
  {
    id: serialId(),
    name: text().notNull(),
    /** "canto" is the side menu, "entrada" the splash on phones. */
    slot: text({ enum: ['canto', 'entrada'] }).notNull(),
    link: text().notNull(),
    logo_key: text().references(() => media.key, { onDelete: 'set null' }),
    views: integer().notNull().default(0),
    clicks: integer().notNull().default(0),
    ...airTime(),
  },
  (t) => [index('brands_ends').on(t.ends_at), index('brands_logo').on(t.logo_key)],
);

/** A tip in the hub. */
export const tips = sqliteTable(
  'tips',
  {
    id: serialId(),
    nome: text().notNull(),
    oque: text().notNull(),
    como: text({ mode: 'json' }).$type<string[]>().notNull(),
    rota: text().notNull(),
    cta: text().notNull(),
    ico: text().notNull(),
    /** The higher comes first. */
    prioridade: integer().notNull(),
    ...airTime(),
  },
  (t) => [index('tips_ends').on(t.ends_at)],
);
