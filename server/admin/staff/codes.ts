import { lt } from 'drizzle-orm';
import { Secret, TOTP } from 'otpauth';
import { usedStaffCodes } from '../../accounts/schema';
import { db } from '../../core/db';
import { settings } from '../../core/settings';

/** Half minutes by which the phone's clock may differ from ours. */
const TOLERANCE = 1;

const generator = settings.staffTotpSecret
  ? new TOTP({ issuer: 'Voralê', label: 'painel', secret: Secret.fromBase32(settings.staffTotpSecret) })
  : undefined;

export const needsCode = !!generator;

/** Takes a code of the authenticator app: each opens the panel once. Without an app to ask, any is right. */
export function useCode(token: string) {
  if (!generator) return true;
  const distance = generator.validate({ token, window: TOLERANCE });
  if (distance === null) return false;
  const period = generator.counter() + distance;
  db.delete(usedStaffCodes)
    .where(lt(usedStaffCodes.period, period - 2 * TOLERANCE))
    .run();
  return db.insert(usedStaffCodes).values({ period }).onConflictDoNothing().run().changes > 0;
}
