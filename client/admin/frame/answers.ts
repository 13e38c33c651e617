import { accountKey } from '../../shell/device/draft';
import { tabStorage } from '../../shell/device/storage';
import { ACESSO } from './access';

/**
 * Keeps what is written in a field and not sent, by whom it is for. In the tab's storage, because the staff's sign-in ends after some
 * hours, and the page with it.
 */
export function keepAnswers(field: HTMLInputElement, place: string) {
  const keyOf = (to: string | number) => accountKey(`${place}.${to}`, ACESSO.sub);
  let shown: string | number = '';
  field.addEventListener('input', () => tabStorage.set(keyOf(shown), field.value));
  return {
    /** Shows what was begun for `to`. */
    show(to: string | number) {
      shown = to;
      field.value = tabStorage.get(keyOf(to)) ?? '';
    },
    /** What was written to `to` has been sent. */
    drop(to: string | number) {
      tabStorage.remove(keyOf(to));
      if (to === shown) field.value = '';
    },
  };
}
