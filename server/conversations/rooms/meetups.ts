import { Hono } from 'hono';
import type { Encontro, Resposta } from '../../../client/conversations/records';
import { type Account, accounts, requireUser } from '../../accounts/accounts';
import { fields, oneOf, Refusal, text, whole } from '../../core/fields';
import { Collection } from '../../core/store';
import { notify } from '../../notices/notices';
import { groupOr404, isMember } from './groups';

/** People of a private group meet in person. */
export interface Meetup {
  id: number;
  group_id: number;
  title: string;
  place: string;
  starts_at: number;
  creator_sub: string;
  /** The last answer of each person. */
  answers: { sub: string; answer: Resposta }[];
}

export const meetups = new Collection<Meetup>('meetups');

function groupOf(me: Account, id: string) {
  const group = groupOr404(id);
  if (group.tipo !== 'privada' || !isMember(group, me)) throw new Refusal(403, 'Os encontros são de quem está no grupo.');
  return group;
}

const YEARS = 10 * 365 * 24 * 3_600_000;

export const meetupRoutes = new Hono()
  /** The next one first, and after them those that are over. */
  .get('/api/groups/:id/events', (c) => {
    const me = requireUser(c);
    const group = groupOf(me, c.req.param('id'));
    const now = Date.now();
    const events = meetups
      .filter(({ group_id }) => group_id === group.id)
      .sort((a, b) => Number(a.starts_at < now) - Number(b.starts_at < now) || Math.abs(a.starts_at - now) - Math.abs(b.starts_at - now))
      .map(
        ({ id, title, starts_at, place, creator_sub, answers }): Encontro => ({
          ...{ id, title, starts_at, place },
          going: answers.filter(({ answer }) => answer === 'vou').length,
          my_answer: answers.find(({ sub }) => sub === me.id)?.answer ?? null,
          creator_name: accounts.get(creator_sub)?.name ?? '',
        }),
      );
    return c.json({ events });
  })

  .post('/api/groups/:id/events', async (c) => {
    const me = requireUser(c);
    const { title, place, startsAt } = await fields(c, {
      title: text(80, 'O título'),
      place: text(120, 'O local'),
      startsAt: whole(0, Date.now() + YEARS, 'A data'),
    });
    const group = groupOf(me, c.req.param('id'));
    if (title.length < 3) throw new Refusal(400, 'De um titulo ao encontro.');
    if (!startsAt || startsAt < Date.now()) throw new Refusal(400, 'Escolha uma data futura.');
    const { id } = meetups.add({ group_id: group.id, title, place, starts_at: startsAt, creator_sub: me.id, answers: [] });
    return c.json({ ok: true, id });
  })

  .post('/api/groups/events/:id/rsvp', async (c) => {
    const me = requireUser(c);
    const { answer } = await fields(c, { answer: oneOf('vou', 'talvez', 'nao') });
    const meetup = meetups.get(Number(c.req.param('id')));
    if (!meetup) throw new Refusal(404, 'Este encontro não existe mais.');
    groupOf(me, String(meetup.group_id));
    const others = meetup.answers.filter(({ sub }) => sub !== me.id);
    const before = meetup.answers.find(({ sub }) => sub === me.id)?.answer;
    meetups.change(meetup, { answers: [...others, { sub: me.id, answer }] });
    if (answer === 'vou' && before !== 'vou')
      notify(meetup.creator_sub, 'event', me, { entity: 'group', entity_id: meetup.group_id, text: meetup.title });
    return c.json({ ok: true });
  });
