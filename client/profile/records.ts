/** What the server sends. */
export type * from './channels/records';
export type * from './crossposting/records';
export type * from './screen/records';
export type * from './settings/records';
