import { db } from '../../core/db';
import { countWeeklyActivity } from '../highlights';
import { pollOptions, polls, postFiles, posts } from '../schema';

export type NewPost = typeof posts.$inferInsert & {
  /** Media keys: the photos in their order, or the one clip or recording. */
  files?: string[];
  poll?: { question: string; options: string[] } | null;
};

/** Puts a post into the feed. The caller has checked it, and notifies whom it concerns. */
export function createPost({ files = [], poll, ...values }: NewPost) {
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
