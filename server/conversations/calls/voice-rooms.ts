import { type Context, Hono } from 'hono';
import type { DadosConexao, EstadoSala, EventoVoz, PapelVoz } from '../../../client/conversations/records';
import { type Account, accounts, requireUser } from '../../accounts/accounts';
import { isBlockedPair } from '../../accounts/people';
import { fields, flag, oneOf, Refusal, text, whole } from '../../core/fields';
import { Collection } from '../../core/store';
import { emitEvent, isGone } from '../../realtime/events';
import { type Group, groups } from '../rooms/groups';

/** Somebody who is in a voice room. */
interface Present {
  sub: string;
  since: number;
  speaks: boolean;
  /** Since when they wait for the floor. */
  asked_at: number | null;
}

/** The voice room of a private group; `id` is the group's. */
interface VoiceRoom {
  id: number;
  /** How many may speak at once. */
  limit: number;
  /** Whom the owner made moderators. */
  moderators: string[];
  present: Present[];
  version: number;
}

const rooms = new Collection<VoiceRoom>('voice-rooms');

const roomOf = (id: number) => rooms.get(id) ?? rooms.add({ id, limit: 2, moderators: [], present: [], version: 0 });

const mayEnter = (group: Group | undefined, sub: string): group is Group =>
  group?.tipo === 'privada' && !!group.voice && group.members.includes(sub);

const roleIn = ({ id, moderators }: VoiceRoom, sub: string): PapelVoz =>
  groups.get(id)?.owner_sub === sub ? 'admin' : moderators.includes(sub) ? 'moderador' : 'membro';

/** The room as one of those inside sees it: people who blocked each other don't meet here either. */
function stateFor(viewer: string, room: VoiceRoom): EstadoSala {
  const seen = room.present.filter(({ sub }) => !isBlockedPair(viewer, sub));
  return {
    limite: room.limit,
    versao: room.version,
    participantes: seen.map(({ sub, since, speaks, asked_at }) => ({
      sub,
      nome: accounts.get(sub)?.name ?? 'Alguém',
      papel: roleIn(room, sub),
      falando: speaks,
      pediu: asked_at !== null,
      pediuEm: asked_at,
      entrouEm: since,
    })),
  };
}

/** Changes a room and tells everybody inside, and whoever it put out. */
function change(room: VoiceRoom, fields: Partial<VoiceRoom>, tipo: 'estado' | 'entrou' | 'saiu', who: string) {
  const before = room.present.map(({ sub }) => sub);
  rooms.change(room, { ...fields, version: room.version + 1 });
  for (const sub of new Set([...before, ...room.present.map((one) => one.sub)]))
    if (!isBlockedPair(sub, who)) emitEvent(sub, { tipo, sala: room.id, de: who, estado: stateFor(sub, room) });
}

function leave(room: VoiceRoom, sub: string) {
  if (isIn(room, sub)) change(room, { present: room.present.filter((one) => one.sub !== sub) }, 'saiu', sub);
}

const isIn = (room: VoiceRoom, sub: string) => room.present.some((one) => one.sub === sub);

/** Puts out who belongs to the group no longer or is out of reach, and everybody where the owner closed the room. */
export function emptyVoiceRooms() {
  for (const room of rooms.all())
    for (const { sub } of room.present) if (!mayEnter(groups.get(room.id), sub) || isGone(sub)) leave(room, sub);
}

const setPresent = (room: VoiceRoom, sub: string, fields: Partial<Present>) => ({
  present: room.present.map((one) => (one.sub === sub ? { ...one, ...fields } : one)),
});

interface Step {
  alvo: string;
  dados: DadosConexao;
  ativo: boolean;
  permitir: boolean;
  papel: 'membro' | 'moderador';
  valor: number | null;
}

/** What people do inside. */
const steps: Record<string, (room: VoiceRoom, me: string, step: Step) => unknown> = {
  sair: leave,

  pedir(room, me) {
    const mine = room.present.find(({ sub }) => sub === me);
    change(room, setPresent(room, me, { asked_at: mine?.asked_at ? null : Date.now() }), 'estado', me);
  },

  falar(room, me, { ativo }) {
    if (ativo) throw new Refusal(403, 'Quem abre a voz é o moderador. Peça a vez.');
    change(room, setPresent(room, me, { speaks: false }), 'estado', me);
  },

  liberar(room, me, { alvo, permitir }) {
    if (roleIn(room, me) === 'membro') throw new Refusal(403, 'Só quem modera a sala abre e fecha vozes.');
    const speaking = room.present.filter(({ sub, speaks }) => speaks && sub !== alvo).length;
    if (permitir && speaking >= room.limit)
      throw new Refusal(409, `Já ${speaking === 1 ? 'fala 1 pessoa' : `falam ${speaking} pessoas`}. Feche uma voz ou aumente o limite.`);
    change(room, setPresent(room, alvo, permitir ? { speaks: true, asked_at: null } : { speaks: false }), 'estado', me);
  },

  papel(room, me, { alvo, papel }) {
    const others = room.moderators.filter((sub) => sub !== alvo);
    onlyAdmin(room, me);
    change(room, { moderators: papel === 'moderador' ? [...others, alvo] : others }, 'estado', me);
  },

  limite(room, me, { valor }) {
    onlyAdmin(room, me);
    change(room, { limit: valor ?? room.limit }, 'estado', me);
  },

  oferta: relay('oferta'),
  resposta: relay('resposta'),
  ice: relay('ice'),
};

function onlyAdmin(room: VoiceRoom, sub: string) {
  if (roleIn(room, sub) !== 'admin') throw new Refusal(403, 'Só quem criou o grupo muda isso.');
}

function relay(tipo: 'oferta' | 'resposta' | 'ice') {
  return (room: VoiceRoom, de: string, { alvo, dados }: Step) => {
    if (isIn(room, alvo) && !isBlockedPair(de, alvo)) emitEvent(alvo, { tipo, sala: room.id, de, dados } satisfies EventoVoz);
  };
}

/** Somebody enters a voice room or does something in it; gives how the room is then. */
export async function takeRoomStep(c: Context, { id: me }: Account, acao: string, dados: DadosConexao) {
  const { grupo, ...step } = await fields(c, {
    grupo: whole(1, Number.MAX_SAFE_INTEGER),
    alvo: text(60),
    ativo: flag,
    permitir: flag,
    papel: oneOf('membro', 'moderador'),
    valor: whole(1, 8, 'O limite'),
  });
  const group = groups.get(grupo ?? 0);
  if (!mayEnter(group, me)) throw new Refusal(403, 'Esta sala de voz é só para quem está no grupo.');
  const room = roomOf(group.id);
  if (acao === 'entrar') {
    leave(room, me); // others would wait for the connection of a page that is gone
    change(room, { present: [...room.present, { sub: me, since: Date.now(), speaks: false, asked_at: null }] }, 'entrou', me);
    return { ...stateFor(me, room), eu: me, papel: roleIn(room, me) };
  }
  if (!Object.hasOwn(steps, acao)) throw new Refusal(400, 'Não entendemos o pedido. Atualize a página e tente de novo.');
  if (!isIn(room, me) || (step.alvo && !isIn(room, step.alvo)))
    throw new Refusal(409, step.alvo && isIn(room, me) ? 'Essa pessoa já saiu da sala.' : 'Você não está mais na sala. Entre de novo.');
  steps[acao]?.(room, me, { ...step, dados });
  return ['oferta', 'resposta', 'ice', 'sair'].includes(acao) ? {} : stateFor(me, room);
}

export const voiceRoomRoutes = new Hono()
  .get('/api/voz/grupo', (c) => {
    const me = requireUser(c);
    return c.json({ ativo: mayEnter(groups.get(Number(c.req.query('grupo'))), me.id) });
  })

  .post('/api/voz/grupo', async (c) => {
    const me = requireUser(c);
    const { grupo, ativo } = await fields(c, { grupo: whole(1, Number.MAX_SAFE_INTEGER), ativo: flag });
    const group = groups.get(grupo ?? 0);
    if (group?.owner_sub !== me.id) throw new Refusal(403, 'Só quem criou o grupo liga e desliga a sala de voz.');
    groups.change(group, { voice: ativo });
    emptyVoiceRooms();
    return c.json({ ok: true, ativo });
  });
