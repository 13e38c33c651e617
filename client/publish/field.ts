import { type Draft, keepDraft } from '../shell/device/draft';
import { $ } from '../shell/dom/query';
import { onSession } from '../shell/session';

/** The composer as the first screen has it: a field to write in. */
export const composer = $('#composer') as HTMLElement;
export const text = $<HTMLTextAreaElement>('#composer-text') as HTMLTextAreaElement;

/** Something inside the composer. */
export const part = <E extends HTMLElement = HTMLElement>(selector: string) => $(selector, composer) as E;

/** What the person has written and not published yet. */
export let draft: Draft;

export function startField() {
  onSession((user) => {
    text.disabled = !user;
    text.placeholder = user ? 'No que você está pensando?' : 'Entre para publicar na Vedaz Idezave…';
    draft = keepDraft(text, 'post');
  });
}
