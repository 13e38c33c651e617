import { $ } from './helpers';
import { html, put } from './html';
import { avisoRapido } from './toast';

/** A view whose feature is not there yet: its name and one sentence. Whoever builds the feature takes its line away. */
export const soon = (section: string, title: string, sentence: string) => () =>
  put(
    $(`#${section}`) as HTMLElement,
    html`<div class="paper soon"><div class="empty"><h1 class="warm">${title}</h1><p class="meta">${sentence}</p></div></div>`,
  );

/** The same for a button of the frame: `data-soon` holds the sentence. */
export function startSoon() {
  document.addEventListener('click', ({ target }) => {
    const sentence = (target as Element).closest<HTMLElement>('[data-soon]')?.dataset.soon;
    if (sentence) avisoRapido(sentence);
  });
}
