import { choose } from '../dom/choose';
import { onSession } from '../session';
import { state } from '../state';
import { isInDoubt, setAsDrawn } from '../ui/submit';
import { accountKey } from './draft';
import { deviceStorage } from './storage';

type Values = Record<string, string>;

interface Stored {
  key: string;
  /** Empty where nothing but choices is stored. */
  text: string;
  values: Values;
  /** What `show` had shown when somebody began. */
  drawn?: Values;
  /** The fields that hold something else; once a change got no answer, also those that have held it: typed back, they count as well. */
  touched?: string[];
  inDoubt?: boolean;
}

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

const isChoice = (field: Field): field is HTMLInputElement => field.type === 'checkbox' || field.type === 'radio';
const isTyped = (field: Field) => 'defaultValue' in field && field.value !== field.defaultValue;
const fieldsOf = (form: HTMLFormElement) => ([...form.elements] as Field[]).filter(({ name }) => name);
const valuesOf = (form: HTMLFormElement): Values =>
  Object.fromEntries([...new FormData(form)].map(([field, value]) => [field, String(value)]));

/** Shows values in a form's fields, by their names; a box that they don't name is not ticked. */
export function fillForm(form: HTMLFormElement, values: Record<string, string | undefined>) {
  for (const field of fieldsOf(form)) {
    const value = values[field.name];
    if (isChoice(field)) field.checked = value === field.value;
    else if (value && field instanceof HTMLSelectElement) choose(field, value);
    else if (value !== undefined) field.value = value;
  }
}

/** The same for what the server has: only what differs from it later is a change, as `sendChanges` sees it. */
export function drawForm(form: HTMLFormElement, stored: Record<string, string | undefined>) {
  fillForm(form, stored);
  setAsDrawn(form);
}

/**
 * Stores what somebody fills into a form until it is sent: for this account alone, and across reloads. `restored` runs
 * whenever the form holds something else than before without anybody typing.
 */
export function keepFormDraft(form: HTMLFormElement, name: string, restored: () => unknown = () => {}) {
  let key = crypto.randomUUID() as string;
  let begun = false;
  const empty = valuesOf(form);
  let drawn: Values | undefined;
  let touched: string[] = [];
  let inDoubt = false;

  function noteTouched(values: Values) {
    const before = drawn ?? empty;
    const changed = fieldsOf(form).filter(({ name }) => (values[name] ?? '') !== (before[name] ?? ''));
    inDoubt ||= isInDoubt(form);
    touched = [...new Set([...(inDoubt ? touched : []), ...changed.map(({ name }) => name)])];
  }

  function save() {
    begun = true;
    const values = valuesOf(form);
    noteTouched(values);
    const text = fieldsOf(form)
      .filter(isTyped)
      .map(({ value }) => value)
      .join('');
    deviceStorage.setJson(accountKey(name), { key, text, values, drawn, touched, inDoubt } satisfies Stored);
  }

  function restore() {
    const stored = state.user && deviceStorage.getJson<Stored>(accountKey(name));
    begun = !!stored;
    key = stored?.key ?? crypto.randomUUID();
    if (drawn) drawForm(form, empty); // it may have been another account's
    drawn = stored?.drawn;
    touched = stored?.touched ?? [];
    inDoubt = !!stored?.inDoubt;
    if (drawn) drawForm(form, drawn);
    form.reset();
    for (const field of fieldsOf(form)) if (field.type === 'hidden') field.value = ''; // which resetting leaves as they are
    if (stored) fillForm(form, stored.values);
    restored();
  }

  form.addEventListener('input', save);
  onSession(restore);
  restore();
  return {
    /** The idempotency key of the write that sends the form, so that a second try after a lost answer has no second effect. */
    get key() {
      return key;
    },
    /** Whether the form holds something that was not sent. */
    get begun() {
      return begun;
    },
    /** Shows what the server has, or an empty form, and over it what was begun: that may have arrived, though its answer was lost. */
    show(stored = empty) {
      const typed = valuesOf(form);
      if (begun) noteTouched(typed);
      drawn = stored;
      drawForm(form, stored);
      if (!begun) return;
      fillForm(form, { ...stored, ...Object.fromEntries(touched.map((name) => [name, typed[name]])) });
      save();
    },
    /** For what enters a field without being typed. */
    save,
    /** Empties the form: what it held has been sent. */
    drop() {
      deviceStorage.remove(accountKey(name));
      restore();
    },
  };
}
