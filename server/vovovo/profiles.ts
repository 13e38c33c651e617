import { and, eq } from 'drizzle-orm';
import { Hono } from 'hono';
import * as z from 'zod';
import type { VovovoPerfil } from '../../client/vovovo/records';
import { member, requireUser } from '../accounts/access';
import { cityOf } from '../accounts/cities';
import type { Account } from '../accounts/schema';
import { db } from '../core/db';
import { Refusal } from '../core/errors';
import { oneOf, readBody, text, whole } from '../core/validate';
import { write } from '../core/write';
import { datingProfiles } from './schema';

/** Whether others get to see somebody's dating profile. */
export const isDating = (sub: string) =>
  !!db
    .select()
    .from(datingProfiles)
    .where(and(eq(datingProfiles.account_sub, sub), eq(datingProfiles.enabled, true)))
    .get();

function profileOf(sub: string): VovovoPerfil | null {
  const row = db.select().from(datingProfiles).where(eq(datingProfiles.account_sub, sub)).get();
  if (!row) return null;
  const { account_sub, ...profile } = row;
  return profile;
}

/** A field that may be left out, and then stays as it was. */
const ifSent = <T extends z.ZodType>(field: T) => z.undefined().or(field).optional();

const profileFields = {
  enabled: z.boolean().optional(),
  age: ifSent(whole(0, 200, 'O número da idade')),
  gender: ifSent(
    oneOf(datingProfiles.gender.enumValues, 'O gênero')
      .nullable()
      .transform((gender) => gender ?? ''),
  ),
  pref: oneOf(datingProfiles.pref.enumValues, 'A preferência').optional(),
  city: ifSent(text(60, 'A cidade')),
  work: ifSent(text(60, 'O que você faz')),
  tagline: ifSent(text(140, 'A frase')),
  max_km: ifSent(whole(5, 500, 'O número da distância').transform((km) => km ?? 100)),
};

/** Whether somebody's own account says that they are under 18. */
function isMinor({ birthdate }: Account) {
  const adult = new Date(birthdate);
  adult.setFullYear(adult.getFullYear() + 18);
  return adult.getTime() > Date.now();
}

export const datingProfileRoutes = new Hono()
  .get('/api/vovovo/profile', member, (c) => c.json<{ profile: VovovoPerfil | null }>({ profile: profileOf(requireUser(c).id) }))

  .post('/api/vovovo/profile', member, async (c) => {
    const sent = await readBody(c, profileFields);
    if (sent.city && !cityOf(sent.city)) throw new Refusal(400, 'Essa cidade ainda não está na rede. Escolha outra.');
    return write<{ profile: VovovoPerfil | null }>(c, () => {
      const me = requireUser(c);
      const { enabled, age } = { ...profileOf(me.id), ...sent };
      if (enabled && (!age || age < 18 || age > 99 || isMinor(me))) {
        throw new Refusal(400, 'O Vovovo é só para maiores de 18. Informe sua idade no cartão.');
      }
      db.insert(datingProfiles).values({ account_sub: me.id }).onConflictDoNothing().run();
      db.update(datingProfiles)
        .set({ account_sub: me.id, ...sent })
        .where(eq(datingProfiles.account_sub, me.id))
        .run();
      return { profile: profileOf(me.id) };
    });
  });
