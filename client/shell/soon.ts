import { $ } from './dom/query';
import { html, put } from './html';

/** A view whose feature is not there yet: its name and one sentence. Whoever builds the feature takes its line away. */
export const soon = (section: string, title: string, sentence: string) => () =>
  put(
    $(`#${section}`) as HTMLElement,
    html`<div class="paper soon"><div class="empty"><h1 class="warm">${title}</h1><p class="meta">${sentence}</p></div></div>`,
  );
