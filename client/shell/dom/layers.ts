import { raiseToast } from '../toast';
import { layoutChanged } from './double-tap';

/**
 * What lies over a view: sheets, viewers, the drawer. Each takes a step in the history, so that going back closes the
 * topmost before it leaves the view, and one that was closed by its own button leaves no step behind.
 */
const open: (() => void)[] = [];

const historyDepth = (): number => history.state?.layers ?? 0;

/** Registers something that opened over the view. Call the returned function when it has closed by itself. */
export function openLayer(close: () => void): () => void {
  open.push(close);
  markRoot();
  raiseToast();
  void syncHistory();
  return () => {
    const at = open.indexOf(close);
    if (at < 0) return; // it was closed from here
    open.splice(at, 1);
    markRoot();
    void syncHistory();
  };
}

/** Marks the root with what lies over the page: with `:has()` on the root they would search all of it at every change. */
function markRoot() {
  layoutChanged();
  const drawer = document.querySelector(':is(.side-menu, .sheet):popover-open');
  document.documentElement.toggleAttribute('data-drawer', !!drawer);
  document.documentElement.toggleAttribute('data-still', !!drawer || !!document.querySelector(':modal'));
}

/**
 * Closes all of them, because another view or page follows. Wait for it before you load a page: their history entries are
 * popped, and that stops whatever is loading.
 */
export function leaveLayers(): Promise<void> {
  closeAbove(0);
  return syncHistory();
}

function closeAbove(count: number) {
  while (open.length > count) open.pop()?.();
  markRoot();
}

let steppingBack = false;
let historySynced = Promise.resolve();

/** Gives the history one step for each open layer. One change at a time: the browser steps back a moment after it was asked. */
function syncHistory() {
  historySynced = historySynced.then(async () => {
    // A question that follows another at once takes its step over.
    if (historyDepth() > open.length) await new Promise((done) => setTimeout(done));
    while (historyDepth() < open.length) history.pushState({ ...history.state, layers: historyDepth() + 1 }, '');
    if (historyDepth() === open.length) return;
    steppingBack = true;
    await new Promise((done) => {
      addEventListener('popstate', done, { once: true });
      window.setTimeout(done, 1000); // a frame inside the page may have taken the step
      history.go(open.length - historyDepth());
    });
    steppingBack = false;
  });
  return historySynced;
}

addEventListener('popstate', () => {
  if (steppingBack) return;
  closeAbove(historyDepth());
  void syncHistory(); // going forward opens no sheet again
});

const popovers = new WeakMap<HTMLElement, () => void>();

/** Every popover that a tap beside it closes is a layer, without doing anything for it. */
function trackPopover(event: Event) {
  const { target, oldState, newState } = event as ToggleEvent & { target: HTMLElement };
  if (target.popover !== 'auto' || oldState === newState) return;
  const close = () => target.hidePopover();
  if (newState === 'open') popovers.set(target, openLayer(close));
  else popovers.get(target)?.();
}

document.addEventListener('toggle', trackPopover, true);

void syncHistory(); // a reload has closed what was open
