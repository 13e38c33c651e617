import * as player from './player';

/** The sounds of calls and of the panels of drivers and shops. Pages load this file by its address when they need it. */
export type Sons = typeof player;

window.Sons = player;

declare global {
  interface Window {
    /** The sounds of calls and panels, once their module has run. */
    Sons?: Sons;
  }
}
