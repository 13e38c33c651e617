import { isPixKey, pixKeyMeant, WRONG_PIX_KEY } from '../../common/pix';
import { text } from '../core/validate';

/** The key to which somebody wants to be paid, as banks know it; empty when missing. */
export const pixKey = text(77, 'A chave Pix')
  .refine((typed) => !typed || isPixKey(typed), WRONG_PIX_KEY)
  .transform(pixKeyMeant);
