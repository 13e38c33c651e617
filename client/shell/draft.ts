import { state } from './state';

const PREFIX = 'vorale.rascunho.';

export interface Draft {
  /** Names the write that will send it, so that a second try after a lost answer has no second effect. */
  readonly key: string;
  /** Empties the field: what it held has been sent. */
  drop(): void;
}

const placeOf = (name: string) => `${PREFIX}${state.user?.sub}.${name}`;

const read = (name: string): { key?: string; text?: string } => JSON.parse(localStorage.getItem(placeOf(name)) ?? '{}');

/** What somebody wrote under this name and has not sent. */
export const draftText = (name: string) => read(name).text ?? '';

/** Keeps what somebody writes in a field until it is sent: for this account alone, and also over a reload. */
export function keepDraft(field: HTMLTextAreaElement | HTMLInputElement, name: string): Draft {
  const place = placeOf(name);
  const kept = read(name);
  let key = kept.key ?? crypto.randomUUID();
  field.value = kept.text ?? '';
  field.dataset.draft = '';
  field.oninput = () => localStorage.setItem(place, JSON.stringify({ key, text: field.value }));
  return {
    get key() {
      return key;
    },
    drop() {
      localStorage.removeItem(place);
      field.value = '';
      key = crypto.randomUUID();
    },
  };
}

/** Leaves nothing of anybody on a device that is handed on. */
export function forgetDrafts() {
  for (const key of Object.keys(localStorage)) if (key.startsWith(PREFIX)) localStorage.removeItem(key);
}
