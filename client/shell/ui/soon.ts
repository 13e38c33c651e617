import { must } from '../dom/query';
import { html, put } from '../html';
import type { View } from '../router';

/** A view whose feature is not there yet: its name and one sentence. Whoever builds the feature replaces its entry. */
export const soon = (view: Omit<View, 'open'>, sentence: string, after?: (section: HTMLElement) => unknown): View => ({
  ...view,
  open() {
    const section = must(`#${view.section ?? `view-${view.name}`}`);
    put(
      section,
      html`<div class="paper soon"><div class="empty"><h1 class="warm">${view.title}</h1><p class="meta">${sentence}</p></div></div>`,
    );
    return after?.(section);
  },
});
