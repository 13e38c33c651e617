import { state } from '../state';

const PREFIX = 'vorale.rascunho.';

export interface Draft {
  /** Names the write that will send it, so that a second try after a lost answer has no second effect. */
  readonly key: string;
  /** What was kept beside the text. */
  readonly rest: unknown;
  /** Keeps what belongs to the text, such as its photos: anything that can be written as JSON. */
  keep(rest: unknown): void;
  /** Empties the field: what it held has been sent. */
  drop(): void;
}

/** Where something of this account is kept on the device until it is sent. */
export const accountKey = (name: string) => `${PREFIX}${state.user?.sub}.${name}`;

const read = (name: string): { key?: string; text?: string; rest?: unknown } => JSON.parse(localStorage.getItem(accountKey(name)) ?? '{}');

/** What somebody wrote under this name and has not sent. */
export const draftText = (name: string) => read(name).text ?? '';

/** Keeps what somebody writes in a field until it is sent: for this account alone, and also over a reload. */
export function keepDraft(field: HTMLTextAreaElement | HTMLInputElement, name: string): Draft {
  const place = accountKey(name);
  let { key = crypto.randomUUID() as string, text = '', rest } = read(name);
  const write = () => localStorage.setItem(place, JSON.stringify({ key, text: field.value, rest }));
  field.value = text;
  field.dataset.draft = '';
  field.oninput = write;
  return {
    get key() {
      return key;
    },
    get rest() {
      return rest;
    },
    keep(value) {
      rest = value;
      write();
    },
    drop() {
      localStorage.removeItem(place);
      field.value = '';
      rest = undefined;
      key = crypto.randomUUID();
    },
  };
}

/** Leaves nothing of anybody on a device that is handed on. */
export function forgetDrafts() {
  for (const key of Object.keys(localStorage)) if (key.startsWith(PREFIX)) localStorage.removeItem(key);
}
