import { type Draft, keepDraft } from '../shell/device/draft';
import { must } from '../shell/dom/query';
import { onSession } from '../shell/session';

/** The closed composer of the first screen. `composer/` adds the rest when it is loaded. */
export const composer = must('#composer');
export const textField = must<HTMLTextAreaElement>('#composer-text');

export const inComposer = <E extends HTMLElement = HTMLElement>(selector: string) => must<E>(selector, composer);

/** The signed-in user's unpublished post. */
export let draft: Draft;

export function startField() {
  onSession((user) => {
    textField.disabled = !user;
    textField.placeholder = user ? 'No que você está pensando?' : 'Entre para publicar na Vedaz Idezave…';
    draft = keepDraft(textField, 'post');
  });
}
