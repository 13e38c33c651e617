import { isCpfOrPhone, isPixKey, pixKeyMeant, UNCLEAR_PIX_KEY, WRONG_PIX_KEY } from '../../common/pix';
import { text } from '../core/validate';
import { NETWORK, notify } from '../notices/notices';
import { words } from '../notices/words';

/** The key to which somebody wants to be paid, as banks know it; empty when missing. */
export const pixKey = text(77, 'A chave Pix')
  .refine((typed) => !isCpfOrPhone(typed), UNCLEAR_PIX_KEY)
  .refine((typed) => !typed || isPixKey(typed), WRONG_PIX_KEY)
  .transform(pixKeyMeant);

/** Tells somebody that another key gets their money. Whoever finds an open page could write their own there. */
export function announcePixKey(sub: string, former: string) {
  if (former)
    notify(sub, 'account', NETWORK, {
      text: words`Sua chave Pix mudou, e os próximos pagamentos vão para a nova. Não foi você? Troque já`,
    });
}
