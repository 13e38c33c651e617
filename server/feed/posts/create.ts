import { db } from '../../core/db';
import { requireCleanText } from '../../core/filter';
import { countWeeklyActivity } from '../highlights';
import { pollOptions, polls, postFiles, posts } from '../schema';

export type NewPost = typeof posts.$inferInsert & {
  /** Media keys: the photos in their order, or the one clip or recording. */
  files?: string[];
  poll?: { question: string; options: string[] } | null;
};

/** Puts a post into the feed, unless the word filter stops it. The caller has checked the rest, and notifies whom it concerns. */
export function createPost({ files = [], poll, ...values }: NewPost) {
  const { author_sub, city, kind, media_type, recado_tema, ...written } = values;
  const words = [...Object.values(written), poll?.question, ...(poll?.options ?? [])].filter((value) => typeof value === 'string');
  requireCleanText(words.join('\n'), { kind: 'post', author_sub });
  const post = db
    .insert(posts)
    .values({ subject: poll?.question, ...values })
    .returning()
    .get();
  for (const [position, media_key] of files.entries()) db.insert(postFiles).values({ post_id: post.id, position, media_key }).run();
  if (poll) {
    db.insert(polls).values({ post_id: post.id, question: poll.question }).run();
    for (const text of poll.options) db.insert(pollOptions).values({ poll_id: post.id, text }).run();
  }
  countWeeklyActivity(post.author_sub);
  return post;
}
