import * as player from './player';

/** The sounds of calls and of the panels of drivers and shops. Pages load this file by its address when they need it. */
export type Sons = typeof player;

window.Sons = player;
