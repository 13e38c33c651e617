import { accountKey } from '../../shell/device/draft';
import { drawForm, fillForm } from '../../shell/device/form-draft';
import { deviceStorage } from '../../shell/device/storage';

type Values = Record<string, string>;

/**
 * Keeps what somebody has edited in a form until it is saved: for this account alone, and across reloads. Unlike a whole
 * draft it leaves the other fields to the server, because another screen may save the same profile meanwhile.
 */
export function keepEdits(form: HTMLFormElement, name: string) {
  const switches = [...form.querySelectorAll<HTMLInputElement>('[type="checkbox"]')].map(({ name }) => name);
  const pick = (edits: Values, ofSwitches: boolean) =>
    Object.fromEntries(Object.entries(edits).filter(([field]) => switches.includes(field) === ofSwitches));

  /** Ends with the page: after a reload, a switch that was not saved would say that somebody is out of sight while others see them. */
  let switched: Values = {};

  const read = (): Values => ({ ...pick(deviceStorage.getJson<Values>(accountKey(name)) ?? {}, false), ...switched });

  function write(edits: Values) {
    switched = pick(edits, true);
    deviceStorage.setJson(accountKey(name), pick(edits, false));
    markEdited();
  }

  /** Lets styles show that there is something to save. */
  const markEdited = () => form.toggleAttribute('data-edited', Object.keys(read()).length > 0);

  let shown: Values = {};

  /** What says again what is stored is no edit: it would undo a later change from another screen. */
  function keep(field: string, value: string) {
    const { [field]: _, ...others } = read();
    write(value === shown[field] ? others : { ...others, [field]: value });
  }

  form.addEventListener('input', ({ target }) => {
    const { name: field, type, checked, value } = target as HTMLInputElement;
    keep(field, type === 'checkbox' && !checked ? '' : value);
    (target as HTMLElement).scrollIntoView({ block: 'nearest' }); // out from under what has just appeared
  });

  return {
    keep,
    /** Shows the stored values, over them what is suggested in place of some, and over both the edits. Gives what the form then holds. */
    show(stored: Values, suggested: Values = {}): Values {
      drawForm(form, stored);
      shown = { ...stored, ...suggested };
      const values = { ...shown, ...read() };
      fillForm(form, values);
      markEdited();
      return values;
    },
    /** Forgets the edits that were saved; `saved` is what `read` gave when they were sent. */
    drop(saved: Values) {
      const left = Object.entries(read()).filter(([field, value]) => saved[field] !== value);
      shown = { ...shown, ...saved };
      write(Object.fromEntries(left));
    },
    read,
  };
}
