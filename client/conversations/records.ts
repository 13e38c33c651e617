/** What the server sends about conversations, rooms, calls and notices. */
export type * from './calls/records';
export type * from './messages/records';
export type * from './notices/records';
export type * from './rooms/records';
