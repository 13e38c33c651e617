import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import type { Chamada, ChamadaVoz, DadosConexao, EstadoChamada } from '../../../client/conversations/records';
import { type Account, accounts, requireUser } from '../../accounts/accounts';
import { isBlockedPair, isFollowing, personOr404 } from '../../accounts/people';
import { fields, list, Refusal, text } from '../../core/fields';
import { settings } from '../../core/settings';
import { Collection, workedOut } from '../../core/store';
import { announce } from '../../notices/choices';
import { sendPush } from '../../notices/push';
import { emitEvent, isGone } from '../../realtime/events';
import { iceServers } from '../../realtime/ice';
import { shareOpenOrder } from '../../trazi/drivers';
import { conversationOf } from '../messages/conversations';
import { takeRoomStep } from './voice-rooms';

/** One person calls another. */
interface Call {
  id: string;
  from: string;
  to: string;
  state: EstadoChamada;
  conversation: number;
  created_at: number;
  answered_at: number | null;
  ended_at: number | null;
  /** Who need not be told any more that it was missed or refused. */
  seen: string[];
}

export const calls = new Collection<Call>('calls');
const openCalls = workedOut(calls, (all) => all.filter(({ state }) => state === 'chamando' || state === 'ativa'));

const isPartyOf = ({ from, to }: Call, sub: string) => from === sub || to === sub;
const otherOf = ({ from, to }: Call, sub: string) => (from === sub ? to : from);

/** People who follow each other may call, and who meets over a ride or an order. */
const mayCall = (one: string, other: string) => (isFollowing(one, other) && isFollowing(other, one)) || shareOpenOrder(one, other);

function place(me: Account, sub: string) {
  if (sub === me.id) throw new Refusal(400, 'Escolha outra pessoa para ligar.');
  const callee = personOr404(me, sub);
  if (callee.official) throw new Refusal(403, 'Perfil oficial da Voralê: fale por mensagem no Devu Vave.');
  if (!mayCall(me.id, sub)) throw new Refusal(403, 'Para ligar, vocês precisam seguir um ao outro.');
  const ringing = openCalls().filter(({ state }) => state === 'chamando');
  if (ringing.some(({ from, to }) => from === sub && to === me.id))
    throw new Refusal(409, `${callee.name} está ligando para você agora. É só atender.`);
  for (const call of ringing) if (call.from === me.id) hangUp(call, me.id); // the page that placed it is gone

  const conversation = conversationOf(me.id, sub).id;
  const now = Date.now();
  const call = calls.add({
    id: randomUUID(),
    from: me.id,
    to: sub,
    state: 'chamando',
    conversation,
    created_at: now,
    answered_at: null,
    ended_at: null,
    seen: [],
  });
  const about = { chamada: call.id, de: me.id, nome: me.name, picture: me.picture };
  emitEvent(sub, { tipo: 'chamada', para: sub, ...about });
  const body = `${me.name} está ligando para você`;
  push(sub, {
    call: true,
    ...about,
    body,
    icon: me.picture ?? undefined,
    tag: tagOf(call),
    url: addressOf(call),
    expiraEm: now + settings.ringTime,
  });
  return { ok: true, chamada: call.id };
}

const tagOf = ({ id }: Call) => `chamada-${id}`;
const addressOf = ({ id, conversation }: Call) => `/devu-vave/${conversation}?chamada=${id}`;

/** Once the request that caused it is written down. What ends a notice always goes out: it may ring since before somebody wanted quiet. */
const push = (to: string, notice: Parameters<typeof sendPush>[1]) =>
  void setImmediate(() => (notice.close ? sendPush(to, notice) : announce(to, 'chamadas', notice)));

function answer(call: Call, sub: string) {
  if (call.to !== sub || call.state !== 'chamando')
    throw new Refusal(409, call.state === 'ativa' ? 'Essa chamada já foi atendida em outro aparelho.' : 'Essa chamada já terminou.');
  calls.change(call, { state: 'ativa', answered_at: Date.now() });
  emitEvent(call.from, { tipo: 'aceita', chamada: call.id, de: sub });
  emitEvent(sub, { tipo: 'atendida', chamada: call.id, de: sub });
  push(sub, { close: true, atendida: true, tag: tagOf(call), chamada: call.id });
}

/** One of the two gives it up: a ringing call is cancelled or refused by that, one that goes on is over. */
function hangUp(call: Call, sub: string) {
  const { id, from, to, state } = call;
  const other = otherOf(call, sub);
  if (state === 'ativa') {
    close(call, 'encerrada');
    emitEvent(other, { tipo: 'encerrada', chamada: id, de: sub });
  } else if (state === 'chamando' && sub === to) {
    close(call, 'recusada');
    emitEvent(from, { tipo: 'recusada', chamada: id, de: to });
    emitEvent(to, { tipo: 'encerrada', chamada: id, de: to }); // rings on their other devices
    push(to, { close: true, tag: tagOf(call), chamada: id });
  } else if (state === 'chamando') {
    calls.change(call, { seen: [from] });
    miss(call);
  }
}

function miss(call: Call) {
  const { id, from, to, seen } = call;
  close(call, 'perdida');
  for (const sub of [from, to]) if (!seen.includes(sub)) emitEvent(sub, { tipo: 'perdida', chamada: id, de: otherOf(call, sub) });
  const caller = accounts.get(from);
  push(to, {
    title: caller?.name,
    body: 'Chamada de voz não atendida',
    icon: caller?.picture ?? undefined,
    tag: `perdida-${from}`,
    fecharTag: tagOf(call),
    url: `/devu-vave/${call.conversation}`,
  });
}

const close = (call: Call, state: EstadoChamada) => calls.change(call, { state, ended_at: Date.now() });

/** Ends what rings for too long, and calls of people who are out of reach or have blocked each other. */
export function endStaleCalls() {
  for (const call of openCalls()) {
    const { id, from, to, state, created_at } = call;
    if (isBlockedPair(from, to) || (state === 'ativa' && (isGone(from) || isGone(to)))) {
      close(call, 'encerrada');
      for (const sub of [from, to]) emitEvent(sub, { tipo: 'encerrada', chamada: id, de: otherOf(call, sub) });
      if (state === 'chamando') push(to, { close: true, tag: tagOf(call), chamada: id });
    } else if (state === 'chamando' && created_at < Date.now() - settings.ringTime) miss(call);
  }
}

/** The call that somebody names, if they are one of its two people. */
function callOf(me: Account, id: string) {
  const call = calls.get(id);
  if (!call || !isPartyOf(call, me.id)) throw new Refusal(404, 'Essa chamada já terminou.');
  return call;
}

const steps: Record<string, (call: Call, me: string, dados: DadosConexao) => unknown> = {
  aceitar: answer,
  recusar: hangUp,
  cancelar: hangUp,
  encerrar: hangUp,
  oferta: relay('oferta'),
  resposta: relay('resposta'),
  ice: relay('ice'),
};

function relay(tipo: 'oferta' | 'resposta' | 'ice') {
  return (call: Call, me: string, dados: DadosConexao) => {
    if (call.state !== 'ativa') throw new Refusal(409, 'Essa chamada já terminou.');
    emitEvent(otherOf(call, me), { tipo, chamada: call.id, de: me, dados });
  };
}

/** Only browsers read it, so it goes on as it came. */
function connectionData(value: unknown) {
  if (value && (typeof value !== 'object' || JSON.stringify(value).length > 100_000))
    throw new Refusal(400, 'Não entendemos o pedido. Atualize a página e tente de novo.');
  return value as DadosConexao;
}

const SHOWN = 20;
const WEEK = 7 * 24 * 3_600_000;

function forReader(me: Account, call: Call): Chamada {
  const other = accounts.get(otherOf(call, me.id));
  return {
    id: call.id,
    estado: call.state,
    enviada: call.from === me.id,
    outro_sub: otherOf(call, me.id),
    outro_nome: other?.name ?? '',
    outro_picture: other?.picture ?? null,
    criada_em: call.created_at,
    atendida_em: call.answered_at,
    fim_em: call.ended_at,
    conv_id: call.conversation,
  };
}

const latestOf = (me: Account, test: (call: Call) => boolean) =>
  calls
    .filter((call) => isPartyOf(call, me.id) && test(call) && !isBlockedPair(call.from, call.to))
    .reverse()
    .slice(0, SHOWN)
    .map((call) => forReader(me, call));

/** What one should still be told about. */
const isPending = (me: Account) => (call: Call) =>
  (call.state === 'perdida' || call.state === 'recusada') && !call.seen.includes(me.id) && call.created_at > Date.now() - WEEK;

export const callRoutes = new Hono()
  .get('/api/radio/ice', (c) => c.json({ iceServers: iceServers() }))

  .post('/api/voz/sinal', async (c: Context) => {
    const me = requireUser(c);
    const { tipo, acao, id, para, dados } = await fields(c, {
      tipo: text(20),
      acao: text(20),
      id: text(60),
      para: text(60),
      dados: connectionData,
    });
    if (tipo === 'sala') return c.json({ ok: true, ...(await takeRoomStep(c, me, acao, dados)) });
    if (acao === 'ligar') return c.json(place(me, para));
    const step = Object.hasOwn(steps, acao) && steps[acao];
    if (tipo !== 'ligacao' || !step) throw new Refusal(400, 'Não entendemos o pedido. Atualize a página e tente de novo.');
    step(callOf(me, id), me.id, dados);
    return c.json({ ok: true });
  })

  .get('/api/voz/chamada', (c) => {
    const me = requireUser(c);
    const call = callOf(me, c.req.query('id') ?? '');
    const { outro_nome: nome, outro_picture: picture } = forReader(me, call);
    const chamada: ChamadaVoz = { id: call.id, de: call.from, para: call.to, nome, picture, estado: call.state };
    return c.json({ ok: true, chamada });
  })

  .get('/api/voz/pendentes', (c) => {
    const me = requireUser(c);
    return c.json({ ok: true, chamadas: latestOf(me, isPending(me)) });
  })

  .post('/api/voz/pendentes/visto', async (c) => {
    const me = requireUser(c);
    const { id, ids } = await fields(c, { id: text(60), ids: (value) => (value ? list(text(60), 200)(value) : null) });
    const meant = ids ?? (id && [id]); // naming none means all
    for (const call of calls.filter((one) => isPartyOf(one, me.id) && isPending(me)(one)))
      if (!meant || meant.includes(call.id)) calls.change(call, { seen: [...call.seen, me.id] });
    return c.json({ ok: true });
  })

  .get('/api/voz/historico', (c) => {
    const me = requireUser(c);
    const conversation = Number(c.req.query('conv'));
    return c.json({ chamadas: latestOf(me, (call) => call.conversation === conversation) });
  });
