import { type Context, Hono } from 'hono';
import type { Denuncia, GroupMessage as DrawnMessage, GroupMessages, Participante, Presenca } from '../../../client/conversations/records';
import { MOTIVOS_DENUNCIA } from '../../../common/rooms';
import { accounts, currentUser, requireUser } from '../../accounts/accounts';
import { isBlockedPair } from '../../accounts/people';
import { fields, flag, oneOf, pageOf, type Read, Refusal, text, whole } from '../../core/fields';
import { settings } from '../../core/settings';
import { Collection } from '../../core/store';
import { notify } from '../../notices/notices';
import { type Group, type GroupMessage, groupMessages, groupOr404, groups, isMember, mayModerate, mayRead, talkOf } from './groups';
import { noteIn, peopleIn } from './presence';
import { claimVisitor, isOwnVisitor, rememberBrowser } from './visitors';

/** Somebody thinks that a message should not stand there. */
interface Report {
  id: number;
  group_id: number;
  message_id: number;
  reason: string;
  /** An account, or "guest:" and a visitor's id. */
  reporter_sub: string;
  created_at: number;
}

const reports = new Collection<Report>('group-reports');

const identity = { comoVisitante: flag, apelido: text(20, 'O apelido'), guestId: text(64) };

/** Who speaks, reports or is there: the account, or in an open room the nickname that somebody chose instead. */
function speakerIn(c: Context, group: Group, { comoVisitante, apelido, guestId }: Read<typeof identity>) {
  if (comoVisitante && group.tipo === 'publica') {
    if (apelido.length < 2) throw new Refusal(400, 'Escolha um apelido com pelo menos 2 letras.');
    return { sub: `guest:${guestId}`, nickname: apelido, browser: claimVisitor(c, guestId), account: undefined };
  }
  const me = requireUser(c);
  onlyMembers(c, group);
  return { sub: me.id, nickname: undefined, browser: rememberBrowser(c), account: me };
}

function onlyMembers(c: Context, group: Group) {
  if (!mayRead(group, currentUser(c))) throw new Refusal(403, 'Este grupo é privado. Peça para entrar.');
}

const nameOf = ({ sender_sub, nickname }: GroupMessage) => nickname ?? accounts.get(sender_sub)?.name ?? '';

function drawn(c: Context, message: GroupMessage): DrawnMessage {
  const { id, sender_sub, nickname, body, created_at, reply_to } = message;
  const viewer = currentUser(c)?.id;
  const answered = groupMessages.get(reply_to ?? 0);
  const quoted = answered && !isBlockedPair(viewer, answered.sender_sub) ? answered : undefined;
  const own = nickname ? isOwnVisitor(c, sender_sub) : sender_sub === viewer;
  return {
    ...{ id, sender_sub, body, created_at },
    sender_name: nameOf(message),
    sender_picture: accounts.get(sender_sub)?.picture ?? null,
    apelido: nickname ? 1 : 0,
    reply_to: reply_to ?? null,
    reply_name: quoted ? nameOf(quoted) : '',
    reply_body: quoted?.body ?? '',
    key: (own && message.key) || '',
  };
}

/** How many messages a page gets to begin with, and how many new ones at once; it asks again for the rest. */
const PAGE = 50;
const FRESH = 200;
const MINUTE = 60_000;

/** Open rooms are for talking: no way out to other sites, and nothing said over and over. */
function refuseSpam(c: Context, group: Group, sub: string, body: string) {
  if (group.tipo === 'privada') return;
  const own = [new URL(settings.address).host, c.req.header('host')];
  for (const [address] of body.matchAll(/(?:https?:\/\/|\bwww\.)\S+/gi))
    if (!URL.canParse(address) || !own.includes(new URL(address).host))
      throw new Refusal(422, 'As salas abertas são só de texto. Tire o link e envie de novo.');
  const lately = talkOf(group.id).slice(-20);
  const same = lately.filter((one) => one.sender_sub === sub && one.body === body && one.created_at > Date.now() - MINUTE);
  if (same.length >= 3) throw new Refusal(429, 'Você já disse isso. Espere um pouco antes de repetir.');
}

export const groupTalkRoutes = new Hono()
  /** The latest messages, those before a cursor, or those after one that the page has. */
  .get('/api/groups/:id/messages', (c) => {
    const group = groupOr404(c.req.param('id'));
    onlyMembers(c, group);
    const viewer = currentUser(c)?.id;
    const seen = (messages: readonly GroupMessage[]) => messages.filter(({ sender_sub }) => !isBlockedPair(viewer, sender_sub));
    const talk = talkOf(group.id);
    const after = Number(c.req.query('after')) || 0;
    if (after) {
      const start = talk.findLastIndex(({ id }) => id <= after) + 1;
      const fresh = seen(talk.slice(start));
      const messages = fresh.slice(0, FRESH).map((message) => drawn(c, message));
      return c.json<GroupMessages>({ messages, nextCursor: null, more: fresh.length > FRESH });
    }
    const { page, nextCursor } = pageOf(c, seen(talk), c.req.query('cursor'), PAGE);
    return c.json<GroupMessages>({ messages: page.reverse().map((message) => drawn(c, message)), nextCursor });
  })

  .post('/api/groups/:id/messages', async (c) => {
    const { body, replyTo, ...as } = await fields(c, {
      body: text(2000, 'A mensagem'),
      replyTo: whole(0, Number.MAX_SAFE_INTEGER),
      ...identity,
    });
    const group = groupOr404(c.req.param('id'));
    const { sub, nickname, account } = speakerIn(c, group, as);
    if (!body) throw new Refusal(400, 'Escreva alguma coisa para enviar.');
    const answered = groupMessages.get(replyTo ?? 0);
    if (replyTo && answered?.group_id !== group.id) throw new Refusal(400, 'A mensagem que você responde não é desta sala.');
    refuseSpam(c, group, sub, body);
    const key = c.req.header('idempotency-key')?.slice(0, 100);
    const { id } = groupMessages.add({
      group_id: group.id,
      sender_sub: sub,
      nickname,
      body,
      reply_to: answered?.id,
      created_at: Date.now(),
      key,
    });
    if (account && !isMember(group, account)) groups.change(group, { members: [...group.members, sub] });
    const asked = answered && accounts.get(answered.sender_sub);
    if (account && asked && mayRead(group, asked) && !isBlockedPair(sub, asked.id))
      notify(asked.id, 'group_reply', account, { entity: 'group', entity_id: group.id, text: body });
    return c.json({ ok: true, id });
  })

  .post('/api/groups/:id/presence', async (c) => {
    const as = await fields(c, identity);
    const group = groupOr404(c.req.param('id'));
    const { sub, nickname, browser } = speakerIn(c, group, as);
    noteIn(group.id, browser, sub, nickname ?? '');
    const viewer = currentUser(c)?.id;
    const people = peopleIn(group.id).filter(({ key }) => !isBlockedPair(viewer, key));
    c.header('Cache-Control', 'no-store'); // comes every few seconds
    return c.json<Presenca>({
      online: people.length,
      participantes: people.map(
        ({ key, nickname: called }): Participante => ({
          pkey: key,
          nome: called || (accounts.get(key)?.name ?? ''),
          apelido: called ? 1 : 0,
        }),
      ),
      eu: sub,
    });
  })

  .post('/api/groups/:id/report', async (c) => {
    const { messageId, reason, ...as } = await fields(c, {
      messageId: whole(1, Number.MAX_SAFE_INTEGER),
      reason: oneOf(...(Object.keys(MOTIVOS_DENUNCIA) as ['spam'])),
      ...identity,
    });
    const group = groupOr404(c.req.param('id'));
    const { sub } = speakerIn(c, group, as);
    const message = groupMessages.get(messageId ?? 0);
    if (message?.group_id !== group.id) throw new Refusal(404, 'Esta mensagem não está mais aqui.');
    if (!reports.find(({ message_id, reporter_sub }) => message_id === message.id && reporter_sub === sub))
      reports.add({ group_id: group.id, message_id: message.id, reason, reporter_sub: sub, created_at: Date.now() });
    return c.json({ ok: true });
  })

  .get('/api/groups/:id/reports', (c) => {
    const me = requireUser(c);
    const group = groupOr404(c.req.param('id'));
    if (!mayModerate(group, me)) throw new Refusal(403, 'Só quem administra o grupo vê as denúncias.');
    const denuncias = reports
      .filter(({ group_id }) => group_id === group.id)
      .reverse()
      .map(({ message_id, reason, created_at }): Denuncia => {
        const message = groupMessages.get(message_id);
        return {
          target_nome: message ? nameOf(message) : '',
          target_sub: message?.sender_sub ?? '',
          ...{ reason, created_at },
          message_body: message?.body ?? '',
        };
      });
    return c.json({ denuncias });
  });
