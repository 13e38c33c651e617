import { state } from '../../../shell/state';
import type { Identidade } from '../records';
import { grupos } from '../state';

/** How somebody chose to appear in one open room. */
type Entrada = { modo: 'perfil' } | { modo: 'visitante'; apelido: string };

const placeOf = (room: number) => `vorale_sala_${room}`;

/** What was chosen on this device, if anything. */
export function salaSessao(room: number): Entrada | null {
  try {
    const { modo, apelido } = JSON.parse(localStorage.getItem(placeOf(room)) ?? 'null') ?? {};
    if (modo === 'perfil') return { modo };
    return modo === 'visitante' && typeof apelido === 'string' && apelido.length >= 2 ? { modo, apelido } : null;
  } catch {
    return null; // whatever stands there is not ours
  }
}

export function definirSessaoSala(room: number, chosen: Entrada | null) {
  if (chosen) localStorage.setItem(placeOf(room), JSON.stringify(chosen));
  else localStorage.removeItem(placeOf(room));
}

const GUEST_ID = 'vorale_guest_id';

/** Names this device's visitor. Others read it in every message, so it has to be nothing that they could guess beforehand. */
export function guestId() {
  const kept = localStorage.getItem(GUEST_ID) ?? '';
  if (/^[a-z0-9-]{6,64}$/i.test(kept)) return kept;
  const made = `g-${crypto.randomUUID()}`;
  localStorage.setItem(GUEST_ID, made);
  return made;
}

/** The server knows the id from another browser: this one needs its own. */
export const forgetGuestId = () => localStorage.removeItem(GUEST_ID);

/** How the person appears in the room on screen: as a visitor, or with the account. */
export function speaker() {
  const { id = 0, tipo } = grupos.current?.group ?? {};
  const chosen = tipo === 'publica' ? salaSessao(id) : null;
  const visitor = tipo === 'publica' && (!state.user || chosen?.modo === 'visitante');
  const apelido = chosen?.modo === 'visitante' ? chosen.apelido : '';
  return {
    visitor,
    apelido,
    name: (visitor ? apelido : state.user?.name) || 'visitante',
    key: visitor ? `guest:${guestId()}` : state.user?.sub,
  };
}

/** What goes along with all that somebody does in the room; none for a visitor without a nickname. */
export function identidadePayload(): Identidade | null {
  const { visitor, apelido } = speaker();
  if (!visitor) return {};
  return apelido ? { comoVisitante: true, apelido, guestId: guestId() } : null;
}
