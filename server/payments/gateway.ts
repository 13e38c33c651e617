import { pixPayload } from '../../common/pix';
import { settings } from '../core/settings';
import type { Payment } from './schema';

/**
 * The payment service, of which this server has only the test mode: no money moves, and whatever is charged counts as
 * paid after a few seconds. A real one would issue the code and tell about the payment in the same two places.
 */
export const isMock = true;

/** The code with which a charge is paid. The tax id is for the payment service alone: it is neither kept nor logged. */
export const issuePixCode = (id: string, cents: number, note: string, _taxId: string) =>
  pixPayload(settings.pixKey, 'Vorale', 'Recife', cents / 100, note, id);

export const isPaid = ({ created_at }: Payment) => Date.now() - created_at >= settings.testPaymentMs;
