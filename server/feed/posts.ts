import type { Post, SharedPost } from '../../client/feed/records';
import type { Badge } from '../../client/shell/records';
import { type Account, accounts } from '../accounts/accounts';
import { isBlockedPair } from '../accounts/people';
import { Refusal } from '../core/fields';
import { Collection, workedOut } from '../core/store';
import { eventCard } from '../local/events';
import { professionalCard } from '../local/professionals';
import { marketCard } from '../market/listings';
import { media } from '../media/media';

/** What an author wrote and attached. Names, counts and the viewer's own marks are added when it is sent. */
export interface PostRecord
  extends Omit<
    Post,
    | 'author_name'
    | 'author_username'
    | 'author_picture'
    | 'badge'
    | 'media_width'
    | 'media_height'
    | 'likes'
    | 'comments'
    | 'my_reaction'
    | 'original'
    | 'poll'
    | 'market'
    | 'professional'
    | 'event'
  > {
  /** The number of the listing, of the professional's ad or of the event that the post announces. */
  market: number | null;
  professional: number | null;
  event: number | null;
  /** `voters`: who chose what, by account. */
  poll: { id: number; question: string; options: { id: number; text: string }[]; voters: Record<string, number> } | null;
  likers: string[];
}

/** `likers`: the accounts that like it. */
export interface CommentRecord {
  id: number;
  post_id: number;
  parent_id: number | null;
  author_sub: string;
  created_at: number;
  body: string;
  sticker_key: string | null;
  likers: string[];
  views: number;
  shares: number;
}

/** What a city asks for and warns of: its author can mark it as resolved and choose the best answer. */
const BOARD_KINDS = ['pergunta', 'procura', 'indicacao', 'alerta', 'achados', 'publicidade'];

export const isBoardPost = ({ kind }: PostRecord) => BOARD_KINDS.includes(kind);

export const posts = new Collection<PostRecord>('posts');
export const comments = new Collection<CommentRecord>('comments');

/** How the author of a post or a comment is shown. */
export const authorOf = (sub: string) => {
  const author: Partial<Account> = accounts.get(sub) ?? {};
  return {
    author_name: author.name ?? 'Alguém',
    author_username: author.username ?? '',
    author_picture: author.picture ?? null,
    badge: author.badge ?? (null as Badge | null),
  };
};

/** How large a photo or video is, so that a card keeps its room. */
function sizeOf(key: string | null) {
  const { width = null, height = null } = (key && media.get(key)) || {};
  return { media_width: width, media_height: height };
}

/** How many comments each post has. */
const commentCounts = workedOut(comments, (all) => {
  const counts = new Map<number, number>();
  for (const { post_id } of all) counts.set(post_id, (counts.get(post_id) ?? 0) + 1);
  return counts;
});

/** A post as one viewer sees it. */
export function postFor(viewer: Account | undefined, record: PostRecord): Post {
  const { likers, poll, ...post } = record;
  return {
    ...post,
    ...authorOf(record.author_sub),
    ...sizeOf(record.image_r2_key),
    likes: likers.length,
    comments: commentCounts().get(record.id) ?? 0,
    my_reaction: viewer && likers.includes(viewer.id) ? 'like' : null,
    original: sharedPost(record.repost_of),
    poll: poll && pollFor(viewer, poll),
    market: marketCard(record.market),
    professional: professionalCard(record.professional),
    event: eventCard(record.event),
  };
}

function sharedPost(id: number | null): SharedPost | null {
  const post = id && posts.get(id);
  if (!post) return null;
  const { city, created_at, body, media_type, image_r2_key, video_poster, sensitive } = post;
  const { badge, ...author } = authorOf(post.author_sub);
  return {
    id,
    author_sub: post.author_sub,
    ...author,
    city,
    created_at,
    body,
    media_type,
    image_r2_key,
    ...sizeOf(image_r2_key),
    video_poster,
    sensitive,
  };
}

/** A vote as one viewer sees it. */
export function pollFor(viewer: Account | undefined, poll: NonNullable<PostRecord['poll']>) {
  const votes = Object.values(poll.voters);
  return {
    id: poll.id,
    question: poll.question,
    options: poll.options.map((option) => ({ ...option, votes: votes.filter((vote) => vote === option.id).length })),
    total: votes.length,
    my_option: (viewer && poll.voters[viewer.id]) ?? null,
  };
}

/** The post that an address names, unless the viewer may not meet its author. */
export const postOr404 = (viewer: Account | undefined, id: string) => {
  const post = posts.get(Number(id));
  if (!post || isBlockedPair(viewer?.id, post.author_sub)) throw new Refusal(404, 'Publicação não encontrada.');
  return post;
};
