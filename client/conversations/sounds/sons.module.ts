import { player } from './player';

/** Pages load this file by its address when they need the sounds. */
export type Sons = typeof player;

window.Sons = player;

declare global {
  interface Window {
    /** The sounds of calls and panels, once their module has run. */
    Sons?: Sons;
  }
}
