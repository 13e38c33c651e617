import { comments, posts } from '../feed/posts';
import { notices } from '../notices/notices';
import { person } from './people';

/** How many of them somebody has not seen yet. */
const UNREAD = 2;

/** The bells of those whom people sign in as: what neighbours wrote under their posts. */
export function bells() {
  for (const { id: to } of [person('marina'), person('caio')]) {
    const heard = comments
      .filter(({ post_id, author_sub }) => author_sub !== to && posts.get(post_id)?.author_sub === to)
      .sort((a, b) => a.created_at - b.created_at);
    for (const [i, { post_id, author_sub, body, created_at }] of heard.entries()) {
      const about = { entity: 'post', entity_id: post_id, text: body } as const;
      notices.add({
        to,
        kind: 'comment',
        actor_sub: author_sub,
        ...about,
        created_at,
        read_at: i < heard.length - UNREAD ? created_at : null,
      });
    }
  }
}
