import { and, desc, eq, getTableColumns, inArray, isNull, or, type SQLWrapper, sql } from 'drizzle-orm';
import { Hono } from 'hono';
import type { DadosPush } from '../../client/shell/records';
import { DATING_NOTICES, NOTICES, type NoticeKind, type NotificationItem, noticeAddress } from '../../common/notices';
import { HOUR_MS, MINUTE_MS } from '../../common/time';
import { member, requireUser } from '../accounts/access';
import { getOfficialAccount } from '../accounts/accounts';
import { isBlockedPair, isSeparatedPair, mayTalk, notBlocked } from '../accounts/blocks';
import { attachedToAccount } from '../accounts/deletion';
import { type Account, accounts } from '../accounts/schema';
import { db } from '../core/db';
import { memberLimiter } from '../core/limits';
import { forEachLittleByLittle } from '../core/little-by-little';
import { afterCommit, write } from '../core/write';
import { announce } from './choices';
import { type Notice, notices } from './schema';

/** What a notice leads to, and an excerpt of it. */
export type Subject = Pick<Notice, 'entity' | 'entity_id' | 'text'>;

const EXCERPT_LENGTH = 120;
const MAX_NOTICES = 50;

/** What can be undone and done again notifies only once. */
const TOGGLES = new Set<NoticeKind>(['like', 'comment_like', 'follow', ...DATING_NOTICES]);

/** What somebody does of their own accord, as often as they like. The rest belongs to a message, an order or a ride. */
const UNASKED = new Set<NoticeKind>([
  ...['like', 'comment_like', 'comment', 'reply', 'follow', 'repost', 'mention', 'event'],
  ...['group_reply', 'group_join', 'group_request', 'group_invite'],
] as NoticeKind[]);

/** What two people have to do with each other already goes on when the staff have archived one of them. */
const ONGOING = (Object.keys(NOTICES) as NoticeKind[]).filter(
  (kind) => !UNASKED.has(kind) && ['papo', 'feira', 'pedidos', 'eventos'].includes(NOTICES[kind].group),
);

/**
 * From one person to another: a bell full of one name hides everybody else's. Whoever notifies of something else that can be done
 * again and again asks it, too; never for a new order, which a shop would miss.
 */
const ringsOfOne = memberLimiter(20, 10 * MINUTE_MS, { together: 60 });
export const mayRing = (actor: Account, to: string) => ringsOfOne.admits(actor, { about: to, to });

/** To everybody together: what one person does by hand stays far below it, in a moment and in an hour. */
const anyoneLimits = [memberLimiter(15, 10_000), memberLimiter(300, HOUR_MS)];
export const mayRingAnyone = (actor: Account, to: string) => anyoneLimits.every((limit) => limit.admits(actor, { to }));

/** What people have agreed on with each other, and may have to act on. */
const DEALS = ONGOING.filter((kind) => NOTICES[kind].group !== 'papo');

/**
 * Rings somebody's bell and, after the commit, their devices; `push` adds to the latter. Nobody is notified of what they did
 * themselves, or by somebody with whom there is a block or who is gone: then the network tells what becomes of a deal.
 */
export function notify(to: string, kind: NoticeKind, author: Account, about: Partial<Subject> = {}, push: DadosPush = {}) {
  const isSilenced = (ONGOING.includes(kind) ? isSeparatedPair : isBlockedPair)(to, author.id);
  const actor = isSilenced && DEALS.includes(kind) ? getOfficialAccount() : author;
  if (!actor || to === author.id || (isSilenced && actor === author)) return;
  const text = (about.text ?? '').slice(0, EXCERPT_LENGTH).toWellFormed();
  const same = and(
    eq(notices.actor_sub, actor.id),
    eq(notices.recipient_sub, to),
    eq(notices.kind, kind),
    sql`${notices.entity_id} is ${about.entity_id ?? null}`,
    eq(notices.text, text),
  );
  if (TOGGLES.has(kind) && db.select({ id: notices.id }).from(notices).where(same).get()) return;
  if (UNASKED.has(kind) && !(mayRing(actor, to) && mayRingAnyone(actor, to))) return;
  const notice = db
    .insert(notices)
    .values({ recipient_sub: to, kind, actor_sub: actor.id, ...about, text })
    .returning()
    .get();
  pushNotice(notice, actor, push);
}

/**
 * The same for thousands at once, each with an excerpt of their own, by account: all bells ring with this transaction, and the
 * devices follow little by little. For what nobody repeats at will.
 */
export function notifyAll(excerpts: Map<string, string>, kind: NoticeKind, actor: Account, entity: Subject['entity']) {
  const recipient = sql`recipients.key`;
  const mayHear = (ONGOING.includes(kind) ? mayTalk : notBlocked)(recipient, actor.id);
  const added = db.all<Notice>(sql`
    insert into ${notices} (recipient_sub, kind, actor_sub, entity, text, created_at)
    select ${recipient}, ${kind}, ${actor.id}, ${entity}, recipients.value, ${Date.now()}
    from json_each(${JSON.stringify(Object.fromEntries(excerpts))}) as recipients
    where ${recipient} <> ${actor.id} and ${mayHear}
    returning *`);
  afterCommit(() => forEachLittleByLittle(added, (notice) => pushNotice(notice, actor, {})));
}

function pushNotice(notice: Notice, { id, name, picture }: Account, push: DadosPush) {
  const { recipient_sub: to, kind, entity, entity_id, text, created_at } = notice;
  const { phrase, group } = NOTICES[kind];
  const about = { ...push, title: name, icon: picture ?? undefined, url: noticeAddress(notice), ts: created_at };
  if (entity === 'conversation' && entity_id)
    return announce(to, group, { ...about, dm: true, convId: entity_id, senderSub: id, senderName: name, body: text });
  const body = [phrase, text && `“${text}”`].filter(Boolean).join(': ');
  return announce(to, group, { tag: `${kind}-${entity_id ?? id}`, ...about, body });
}

/** The condition of every list of notices. */
export const isHeard = (recipient: string | SQLWrapper) =>
  or(notBlocked(recipient, notices.actor_sub), and(inArray(notices.kind, ONGOING), mayTalk(recipient, notices.actor_sub)));

attachedToAccount(({ id }) => [notices.recipient_sub, notices.actor_sub].map((side) => ({ table: notices, where: eq(side, id) })));

const unreadOf = (to: string) => and(eq(notices.recipient_sub, to), isNull(notices.read_at));
const unreadAbout = (to: string, entity: Subject['entity'], id: number) =>
  and(unreadOf(to), eq(notices.entity, entity), eq(notices.entity_id, id));

/** For when somebody has seen the thing itself. */
export function markNoticesRead(to: string, entity: Subject['entity'], id: number) {
  db.update(notices)
    .set({ read_at: Date.now() })
    .where(unreadAbout(to, entity, id))
    .run();
}

/** For when the thing was withdrawn before somebody saw it. */
export function deleteUnreadNotices(to: string, entity: Subject['entity'], id: number) {
  db.delete(notices)
    .where(unreadAbout(to, entity, id))
    .run();
}

export const noticeRoutes = new Hono()
  .get('/api/notifications', member, (c) => {
    const me = requireUser(c);
    const { recipient_sub, ...shown } = getTableColumns(notices);
    const notifications = db
      .select({
        ...shown,
        actor_name: accounts.name,
        actor_picture: accounts.picture,
        same_city: eq(accounts.city, me.city).mapWith(Boolean),
      })
      .from(notices)
      .innerJoin(accounts, eq(accounts.id, notices.actor_sub))
      .where(and(eq(recipient_sub, me.id), isHeard(me.id)))
      .orderBy(desc(notices.id))
      .limit(MAX_NOTICES)
      .all();
    return c.json<{ notifications: NotificationItem[] }>({ notifications });
  })

  .post('/api/notifications/read', member, (c) =>
    write(c, () => {
      db.update(notices)
        .set({ read_at: Date.now() })
        .where(unreadOf(requireUser(c).id))
        .run();
      return { ok: true };
    }),
  );
