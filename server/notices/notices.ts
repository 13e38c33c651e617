import { Hono } from 'hono';
import type { DadosPush } from '../../client/shell/records';
import { NOTICES, type NoticeKind, type NotificationItem, noticeAddress } from '../../common/notices';
import { type Account, accounts, requireUser } from '../accounts/accounts';
import { Collection } from '../core/store';
import { announce } from './choices';

/** What it leads to. */
interface Subject {
  entity: 'post' | 'group' | 'conversation' | '';
  entity_id: number | null;
  /** An excerpt of what was written. */
  text: string;
}

/** Something that somebody should know: who did what, and where it leads. */
export interface Notice extends Subject {
  id: number;
  to: string;
  actor_sub: string;
  kind: NoticeKind;
  created_at: number;
  read_at: number | null;
}

export const notices = new Collection<Notice>('notices');

const EXCERPT = 120;

/** What can be taken back and done again is told once. */
const SWITCHES = new Set<NoticeKind>(['like', 'comment_like', 'follow']);

/** Tells somebody what another person did. Nobody hears of what they did themselves. `push` is for their devices alone. */
export function notify(to: string, kind: NoticeKind, actor: Account, about: Partial<Subject> = {}, push: DadosPush = {}) {
  if (to === actor.id) return;
  const subject = { entity: '', entity_id: null, ...about, text: (about.text ?? '').slice(0, EXCERPT) } as Subject;
  const told = (notice: Notice) =>
    notice.to === to &&
    notice.kind === kind &&
    notice.actor_sub === actor.id &&
    notice.entity_id === subject.entity_id &&
    notice.text === subject.text;
  if (SWITCHES.has(kind) && notices.find(told)) return;
  const notice = notices.add({ to, kind, actor_sub: actor.id, ...subject, created_at: Date.now(), read_at: null });
  setImmediate(() => notices.get(notice.id) && pushNotice(notice, actor, push)); // unless the request was refused after all
}

/** Brings it to the person's devices. */
function pushNotice(notice: Notice, { id, name, picture }: Account, push: DadosPush) {
  const { to, kind, entity, entity_id, text, created_at } = notice;
  const { phrase, group } = NOTICES[kind];
  const about = { ...push, title: name, icon: picture ?? undefined, url: noticeAddress(notice), ts: created_at };
  if (entity === 'conversation' && entity_id)
    return announce(to, group, { ...about, dm: true, convId: entity_id, senderSub: id, senderName: name, body: text });
  const body = [phrase, text && `“${text}”`].filter(Boolean).join(': ');
  return announce(to, group, { ...about, body, tag: `${kind}-${entity_id ?? id}` });
}

/** How many of the last ones a person gets to see. */
const SHOWN = 50;

export const noticeRoutes = new Hono()
  .get('/api/notifications', (c) => {
    const me = requireUser(c);
    const mine = notices
      .filter(({ to }) => to === me.id)
      .slice(-SHOWN)
      .reverse();
    return c.json({
      notifications: mine.map(({ to, ...notice }): NotificationItem => {
        const actor = accounts.get(notice.actor_sub);
        return {
          ...notice,
          actor_name: actor?.name ?? 'Alguém',
          actor_picture: actor?.picture ?? null,
          same_city: !!actor && actor.city === me.city,
        };
      }),
    });
  })

  .post('/api/notifications/read', (c) => {
    const me = requireUser(c);
    for (const notice of notices.filter(({ to, read_at }) => to === me.id && !read_at)) notices.change(notice, { read_at: Date.now() });
    return c.json({ ok: true });
  });
