import { accountKey } from '../../../shell/device/draft';
import { deviceStorage } from '../../../shell/device/storage';
import { state } from '../../../shell/state';
import type { Identidade } from '../records';
import { grupos } from '../state';

/** How somebody chose to appear in one open room. */
export type EntryChoice = { modo: 'perfil' } | { modo: 'visitante'; apelido: string };

/** A member's nicknames and visitor id belong to the account: the next person on the device must not speak, or read, as them. */
const ownKey = (name: string) => (state.user ? accountKey(name) : name);

const CHOICE = 'vorale_sala_';
const GUEST_ID = 'vorale_guest_id';

const choiceKey = (roomId: number) => ownKey(`${CHOICE}${roomId}`);
const guestIdKey = () => ownKey(`${GUEST_ID}_${grupos.current?.group.id}`);

export function salaSessao(roomId: number): EntryChoice | null {
  const { modo, apelido } = deviceStorage.getJson<{ modo?: unknown; apelido?: unknown }>(choiceKey(roomId)) ?? {};
  if (modo === 'perfil') return { modo };
  return modo === 'visitante' && typeof apelido === 'string' && apelido.length >= 2 ? { modo, apelido } : null;
}

/** One id was for all rooms once: where somebody is a visitor already it stays, or their messages would be a stranger's to them. */
function keepFormerId() {
  const former = deviceStorage.get(ownKey(GUEST_ID));
  if (!former) return;
  for (const key of deviceStorage.keys(ownKey(CHOICE)))
    if (deviceStorage.getJson<{ modo?: unknown }>(key)?.modo === 'visitante')
      deviceStorage.set(key.replace(CHOICE, `${GUEST_ID}_`), former);
  deviceStorage.remove(ownKey(GUEST_ID));
}

export function definirSessaoSala(roomId: number, choice: EntryChoice | null) {
  keepFormerId();
  if (choice) deviceStorage.setJson(choiceKey(roomId), choice);
  else deviceStorage.remove(choiceKey(roomId));
}

/**
 * The id under which the person writes as a visitor in this room. Everybody can read it: one for all rooms would tell that two nicknames
 * are one person's. Random, so that nobody can claim it first.
 */
export function guestId() {
  keepFormerId();
  const stored = deviceStorage.get(guestIdKey()) ?? '';
  if (/^[a-z0-9-]{6,64}$/i.test(stored)) return stored;
  const created = `g-${crypto.randomUUID()}`;
  deviceStorage.set(guestIdKey(), created);
  return created;
}

/** For when the server has bound the id to another browser. */
export const resetGuestId = () => deviceStorage.remove(guestIdKey());

/** How the person appears in the room on screen; `sub` is the `sender_sub` of their messages. */
export function currentIdentity() {
  const { id = 0, tipo } = grupos.current?.group ?? {};
  const choice = tipo === 'publica' ? salaSessao(id) : null;
  const isVisitor = tipo === 'publica' && (!state.user || choice?.modo === 'visitante');
  const apelido = choice?.modo === 'visitante' ? choice.apelido : '';
  return {
    isVisitor,
    apelido,
    name: (isVisitor ? apelido : state.user?.name) || 'visitante',
    sub: isVisitor ? `guest:${guestId()}` : state.user?.sub,
  };
}

/** Sent with messages, presence and reports; null for a visitor without a nickname. */
export function identidadePayload(): Identidade | null {
  const { isVisitor, apelido } = currentIdentity();
  if (!isVisitor) return {};
  return apelido ? { comoVisitante: true, apelido, guestId: guestId() } : null;
}
