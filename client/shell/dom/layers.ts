/**
 * What lies over a view: sheets, viewers, the drawer. Each takes a step in the history, so that going back closes the
 * topmost before it leaves the view, and one that was closed by its own button leaves no step behind.
 */
const open: (() => void)[] = [];

const steps = (): number => history.state?.layers ?? 0;

/** Says that something opened over the view. Call what it returns when it has closed by itself. */
export function openLayer(close: () => void): () => void {
  open.push(close);
  mark();
  void align();
  return () => {
    const at = open.indexOf(close);
    if (at < 0) return; // it was closed from here
    open.splice(at, 1);
    mark();
    void align();
  };
}

/** Tells the styles what lies over the page: with `:has()` on the root they would search all of it at every change. */
function mark() {
  const drawer = document.querySelector(':is(.side-menu, .sheet):popover-open');
  document.documentElement.toggleAttribute('data-drawer', !!drawer);
  document.documentElement.toggleAttribute('data-still', !!drawer || !!document.querySelector(':modal'));
}

/**
 * Closes all of them, because another view or page follows. Wait for it before you load a page: their steps are taken back,
 * and a step in the history stops whatever is loading.
 */
export function leaveLayers(): Promise<void> {
  closeAbove(0);
  return align();
}

function closeAbove(left: number) {
  while (open.length > left) open.pop()?.();
  mark();
}

let steppingBack = false;
let aligned = Promise.resolve();

/** Gives the history one step for each open layer. One change at a time: the browser steps back a moment after it was asked. */
function align() {
  aligned = aligned.then(async () => {
    // A question that follows another at once takes its step over.
    if (steps() > open.length) await new Promise((done) => setTimeout(done));
    while (steps() < open.length) history.pushState({ ...history.state, layers: steps() + 1 }, '');
    if (steps() === open.length) return;
    steppingBack = true;
    await new Promise((done) => {
      addEventListener('popstate', done, { once: true });
      window.setTimeout(done, 1000); // a frame inside the page may have taken the step
      history.go(open.length - steps());
    });
    steppingBack = false;
  });
  return aligned;
}

addEventListener('popstate', () => {
  if (steppingBack) return;
  closeAbove(steps());
  void align(); // going forward opens no sheet again
});

const popovers = new WeakMap<HTMLElement, () => void>();

/** Every popover that a tap beside it closes is a layer, without doing anything for it. */
function notePopover(event: Event) {
  const { target, oldState, newState } = event as ToggleEvent & { target: HTMLElement };
  if (target.popover !== 'auto' || oldState === newState) return;
  const close = () => target.hidePopover();
  if (newState === 'open') popovers.set(target, openLayer(close));
  else popovers.get(target)?.();
}

document.addEventListener('toggle', notePopover, true);

void align(); // a reload has closed what was open
