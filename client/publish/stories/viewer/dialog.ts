import { must } from '../../../shell/dom/query';
import { element } from '../../../shell/html';
import { stories } from '../state';
import view from './viewer.html';
import './viewer.css';

export const viewer = element<HTMLDialogElement>(view);
export const el = <E extends HTMLElement = HTMLElement>(id: string) => must<E>(`#${id}`, viewer);

/** The group and the item on screen, if any. */
export function currentStory() {
  const group = stories.groups[stories.gi];
  const item = group?.items[stories.ii];
  return group && item && { group, item };
}
export type CurrentStory = NonNullable<ReturnType<typeof currentStory>>;
