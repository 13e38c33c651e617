/**
 * What lies over a view: sheets, viewers, the drawer. Each takes a place in the history, so that going back closes the
 * topmost before it leaves the view, and one that was closed by its own button leaves no step behind.
 */
const open: { close(): void }[] = [];

/** Settles when the browser has taken back the step of a layer that closed itself. */
let steppedBack: Promise<void> | undefined;

/** Says that something opened over the view. Call what it returns when it has closed by itself. */
export function openLayer(close: () => void): () => void {
  const layer = { close };
  open.push(layer);
  history.pushState({ ...history.state, layers: open.length }, '');
  return () => {
    const at = open.indexOf(layer);
    if (at < 0) return; // the browser's back has closed it
    open.splice(at, 1);
    steppedBack = new Promise((resolve) => addEventListener('popstate', () => resolve(), { once: true }));
    history.back();
  };
}

/** Whether a step in the history was only about layers; closes those that lie above where it led. */
export function wasLayerStep(): boolean {
  if (steppedBack) {
    steppedBack = undefined;
    return true;
  }
  const left = history.state?.layers ?? 0;
  if (open.length <= left) return false;
  while (open.length > left) open.pop()?.close();
  return true;
}

/** Clears the way for another view; says whether the step of a layer is free to be taken over by it. */
export async function leaveLayers(): Promise<boolean> {
  await steppedBack;
  const had = open.length > 0;
  while (open.length) open.pop()?.close();
  return had;
}
