import { navigateTo } from '../../shell/router';
import { state } from '../../shell/state';
import { loadFeed } from '.';

/** Shows the feed with nothing but one kind of posts. */
export async function irParaMural(kind: string) {
  state.boardKind = kind;
  markTabs();
  await navigateTo('/'); // which loads what the list does not show yet
}

function markTabs() {
  for (const tab of document.querySelectorAll<HTMLElement>('#plaza-tabs > *')) {
    tab.ariaCurrent = tab.dataset.scope === state.feedScope ? 'true' : null;
  }
  for (const tab of document.querySelectorAll<HTMLElement>('#board-tabs > *')) {
    tab.ariaPressed = String(tab.dataset.board === state.boardKind);
  }
}

/** Lets people choose whose posts they read, and of which kind. */
export function startBoard() {
  document.querySelector('#view-plaza')?.addEventListener('click', ({ target }) => {
    const tab = (target as Element).closest<HTMLElement>('[data-scope], [data-board]');
    if (!tab) return;
    const { scope, board } = tab.dataset;
    if (scope) state.feedScope = scope === 'seguindo' ? 'seguindo' : 'todas';
    else state.boardKind = board ?? '';
    markTabs();
    void loadFeed(true);
  });
}
