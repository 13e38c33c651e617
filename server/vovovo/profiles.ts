import { Hono } from 'hono';
import type { VovovoPerfil } from '../../client/vovovo/records';
import { type Account, requireUser } from '../accounts/accounts';
import { cityOf } from '../accounts/cities';
import { addRelation, idOf, personOr404, type Relation } from '../accounts/people';
import { fields, oneOf, Refusal, text, whole } from '../core/fields';
import { Collection } from '../core/store';

/** Dating profiles; the id is the `sub` of whose it is. */
export const profiles = new Collection<VovovoPerfil & { id: string }>('vovovo-profiles');

/** The lasting photos of a profile; the oldest is the main one. */
export const photos = new Collection<{ id: number; owner_sub: string; media_key: string; created_at: number }>('vovovo-photos');

/** Who likes whom, and who sent whom an arrow. Two people who sent each other one are a match. */
const likes = new Collection<Relation>('vovovo-likes');
export const arrows = new Collection<Relation>('vovovo-arrows');

/** The dating profile that others see of somebody, if there is one. */
export function shownProfile(sub: string) {
  const profile = profiles.get(sub);
  return profile?.enabled ? profile : undefined;
}

export const hasArrowed = (from: string, to: string) => !!arrows.get(idOf(from, to));

export const hasLiked = (from: string, to: string) => !!likes.get(idOf(from, to));

/** Somebody to whom the viewer may send a like or an arrow. */
export function datingPerson(viewer: Account, sub: string): Account {
  const person = personOr404(viewer, sub);
  if (sub === viewer.id) throw new Refusal(400, 'Essa foto é sua.');
  if (!shownProfile(sub)) throw new Refusal(400, 'Essa pessoa não está no Vovovo.');
  return person;
}

/** Likes somebody, or no longer. After an arrow a like says nothing new. */
export function setLike(from: Account, to: Account, on: boolean) {
  if (!on) likes.remove(idOf(from.id, to.id));
  else if (!hasArrowed(from.id, to.id)) addRelation(likes, from.id, to.id);
}

/** Sends somebody an arrow, or takes it back. */
export function toggleArrow(from: Account, to: Account) {
  if (hasArrowed(from.id, to.id)) {
    arrows.remove(idOf(from.id, to.id));
    return { desfeito: true };
  }
  addRelation(arrows, from.id, to.id);
  const matched = hasArrowed(to.id, from.id);
  return matched ? { matched, match: { name: to.name, picture: to.picture } } : { matched };
}

/** Where people only look at each other, a refusal is an answer: the screens show the text of no other. */
export function answer<T>(work: () => T): T | { error: string } {
  try {
    return work();
  } catch (error) {
    if (error instanceof Refusal) return { error: error.message };
    throw error;
  }
}

/** A field that may be missing, and then stays as it was. */
const ifSent =
  <T>(read: (value: unknown) => T) =>
  (value: unknown) =>
    value === undefined ? undefined : read(value);

const ADULT = 'O Vovovo é só para maiores de 18. Informe sua idade no cartão.';

/** Whether somebody's own account says that they are under 18. */
function isMinor({ birthdate }: Account) {
  const adult = new Date(birthdate);
  adult.setFullYear(adult.getFullYear() + 18);
  return adult.getTime() > Date.now();
}

const blank: VovovoPerfil = {
  enabled: false,
  age: null,
  gender: '',
  pref: 'ambos',
  city: '',
  work: '',
  tagline: '',
  max_km: 100,
  show_in_plaza: true,
  verified: false,
};

const profileOf = (sub: string): VovovoPerfil | null => {
  const { id, ...profile } = profiles.get(sub) ?? { id: '' };
  return id ? (profile as VovovoPerfil) : null;
};

export const vovovoRoutes = new Hono()
  .get('/api/vovovo/profile', (c) => c.json({ profile: profileOf(requireUser(c).id) }))

  .post('/api/vovovo/profile', async (c) => {
    const me = requireUser(c);
    const sent = await fields(c, {
      enabled: ifSent((value) => value === true),
      age: ifSent(whole(0, 200, 'O número da idade')),
      gender: ifSent(oneOf('', 'mulher', 'homem', 'outro')),
      pref: ifSent(oneOf('ambos', 'mulheres', 'homens')),
      city: ifSent(text(60, 'A cidade')),
      work: ifSent(text(60, 'O que você faz')),
      tagline: ifSent(text(140, 'A frase')),
      max_km: ifSent((value) => whole(5, 500, 'O número da distância')(value) ?? 100),
    });
    const changes = Object.fromEntries(Object.entries(sent).filter(([, value]) => value !== undefined));
    const profile: VovovoPerfil = { ...blank, ...profileOf(me.id), ...changes };
    if (profile.city && !cityOf(profile.city)) throw new Refusal(400, 'Essa cidade ainda não está na rede. Escolha outra.');
    if (profile.enabled && (!profile.age || profile.age < 18 || profile.age > 99 || isMinor(me))) throw new Refusal(400, ADULT);
    const kept = profiles.get(me.id);
    if (kept) profiles.change(kept, profile);
    else profiles.add({ id: me.id, ...profile });
    return c.json({ profile });
  })

  .post('/api/vovovo/like', async (c) => {
    const me = requireUser(c);
    const { toSub, kind } = await fields(c, { toSub: text(60), kind: oneOf('curtida', 'flechada') });
    return c.json(
      answer(() => {
        const person = datingPerson(me, toSub);
        if (kind === 'flechada') return toggleArrow(me, person);
        if (hasArrowed(me.id, person.id)) return { jaFlechado: true };
        const removida = hasLiked(me.id, person.id);
        setLike(me, person, !removida);
        return { removida };
      }),
    );
  });
