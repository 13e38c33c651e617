import type { Comment, CommentsOfPost } from '../records';

/** The comments of a post that are on screen, in the order in which they were written. */
export interface LoadedComments {
  /** Undefined until the server has answered. */
  comments?: Comment[];
  /** The cursor of those that came before. */
  earlier?: string | null;
}

/** Takes over a page: the newest comments, or those that came before. `load` fetches another one. */
export async function addPage(
  loaded: LoadedComments,
  { comments, nextCursor }: CommentsOfPost,
  isEarlier: boolean,
  load: (query: string) => Promise<CommentsOfPost>,
) {
  const known = new Map(loaded.comments?.map((comment) => [comment.id, comment]));
  // After many new comments the newest page does not reach those on screen: what lies between is loaded, too.
  while (Number(nextCursor) > Number(loaded.earlier) && !known.has(Number(nextCursor))) {
    const between = await load(`?cursor=${nextCursor}`);
    comments = [...between.comments, ...comments];
    nextCursor = between.nextCursor;
  }
  const oldest = Number(nextCursor);
  const kept = [...known.values()].filter(({ id }) => isEarlier || id < oldest); // what the newest page lacks has been deleted
  // The like of a comment on screen may be newer than this page, and its toggle holds on to the record.
  const added = comments.map((comment) => known.get(comment.id) ?? comment);
  // By id, because the newest page brings the best answer, too, which another page may hold.
  const byId = new Map([...kept, ...added].map((comment) => [comment.id, comment]));
  loaded.comments = [...byId.values()].sort((one, other) => one.id - other.id);
  if (isEarlier || !known.has(oldest)) loaded.earlier = nextCursor;
}
