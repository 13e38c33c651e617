import { must } from '../../shell/dom/query';
import { navigateTo } from '../../shell/router';
import { state } from '../../shell/state';
import { tabs } from '../../shell/ui/tabs';
import { loadFeed } from '.';

type Scope = typeof state.feedScope;

let selectScope: (scope: Scope) => void;

/** Lets people choose whose posts they read. */
export function initPlazaTabs() {
  const load = (scope: Scope) => {
    state.feedScope = scope;
    return loadFeed(true);
  };
  selectScope = tabs(must('#plaza-tabs'), load);
  selectScope(state.feedScope);
  must('#feed').addEventListener('click', ({ target }) => {
    if ((target as Element).closest('[data-explore]')) must('#plaza-tabs [data-tab="todas"]').click();
    if ((target as Element).closest('[data-publish]')) must('#nav-publish').click();
  });
}

/** Lets people choose which kind of posts they read. */
export function initMuralDaCidade() {
  must('#board-tabs').addEventListener('click', ({ target }) => {
    const chip = (target as Element).closest<HTMLElement>('[data-board]');
    if (!chip) return;
    must('#board-sheet').hidePopover();
    setBoardKind(chip.dataset.board ?? '');
    void loadFeed(true, 'Carregando o mural…');
  });
}

/** Shows the feed with nothing but one kind of posts, from everybody. */
export async function irParaMural(kind: string) {
  state.feedScope = 'todas';
  selectScope('todas');
  setBoardKind(kind);
  await navigateTo('/'); // which loads what the list does not show yet
}

/** Marks the filter in its sheet, and names it on the button that opens the sheet. */
function setBoardKind(kind: string) {
  state.boardKind = kind;
  const button = must('#btn-board');
  button.classList.toggle('chosen', !!kind);
  for (const chip of must('#board-tabs').querySelectorAll<HTMLElement>('[data-board]')) {
    const chosen = chip.dataset.board === kind;
    chip.ariaPressed = String(chosen);
    if (chosen) must('#board-current').textContent = chip.textContent;
  }
}
