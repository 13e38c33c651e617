export const wait = (ms = 0) => new Promise((resolve) => setTimeout(resolve, ms));

/** Waits until the browser has time to spare between two frames, but not for long. */
export const whenIdle = () => new Promise((resolve) => window.requestIdleCallback?.(resolve, { timeout: 100 }) ?? setTimeout(resolve, 16));

const FRAME_WAIT_MS = 200;

/** Resolves once what stands in the page has been painted. A hidden tab paints nothing, and is not waited for. */
export const painted = () =>
  Promise.race([new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))), wait(FRAME_WAIT_MS)]);
