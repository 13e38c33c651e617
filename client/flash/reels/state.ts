/** What both feeds of short videos share, as long as the page lives. */
export const reels = {
  /** Ends with the view that is open, and with it the requests of its feed. */
  signal: AbortSignal.abort(),
  /** Whether clips play without their sound. */
  muted: true,
  /** The clip that the first page begins at; 0 for none. */
  foco: 0,
  /** Whether the view was opened from another page of ours, so that going back leads there. */
  fromPraca: false,
  /** Starts, pauses and counts the clips as they come into view. */
  io: undefined as IntersectionObserver | undefined,
};
