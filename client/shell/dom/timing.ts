export const wait = (ms = 0) => new Promise((resolve) => setTimeout(resolve, ms));

/** Waits until the browser has time to spare between two frames, but not for long. */
export const whenIdle = () => new Promise((resolve) => window.requestIdleCallback?.(resolve, { timeout: 100 }) ?? setTimeout(resolve, 16));
