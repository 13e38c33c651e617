import { $ } from '../../shell/dom/query';
import { element } from '../../shell/html';
import { stories } from './state';
import view from './viewer.html';
import './full.css';
import './viewer.css';

/** The viewer, and its parts by their ids. */
export const viewer = element<HTMLDialogElement>(view);
export const part = <E extends HTMLElement = HTMLElement>(id: string) => $<E>(`#${id}`, viewer) as E;

/** What is on screen, if anything. */
export function currentStory() {
  const group = stories.groups[stories.gi];
  const item = group?.items[stories.ii];
  return group && item && { group, item };
}
export type Shown = NonNullable<ReturnType<typeof currentStory>>;
