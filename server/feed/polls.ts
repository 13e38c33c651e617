import { Hono } from 'hono';
import type { VoteReply } from '../../client/feed/records';
import { requireUser } from '../accounts/accounts';
import { fields, Refusal, whole } from '../core/fields';
import { pollFor, postOr404, posts } from './posts';

export const pollRoutes = new Hono()
  /** One vote for each person; who votes again has changed their mind. */
  .post('/api/polls/:id/vote', async (c) => {
    const me = requireUser(c);
    const { optionId } = await fields(c, { optionId: whole(1, Number.MAX_SAFE_INTEGER, 'A opção') });
    const asked = posts.find(({ poll }) => poll?.id === Number(c.req.param('id')));
    const post = postOr404(me, String(asked?.id));
    const { poll } = post;
    if (!poll?.options.some(({ id }) => id === optionId)) throw new Refusal(400, 'Esta opção não está na enquete. Atualize a página.');
    const voted = { ...poll, voters: { ...poll.voters, [me.id]: optionId as number } };
    posts.change(post, { poll: voted });
    const { options, total, my_option } = pollFor(me, voted);
    return c.json<VoteReply>({ options, total, myOption: my_option });
  });
