/** What other features may call. */
export { renderPersonRow } from './person-row';
export { aplicarColuna } from './settings/column-layout';

declare global {
  interface Window {
    /** The profile on screen; its record is missing until it has loaded. */
    perfil?: { sub: string; data: import('./records').Profile | null };
    /** Draws the list of one's own profile again, if that is on screen: a post was pinned or shared. */
    loadProfilePosts?(reset: boolean): unknown;
    /** Asks again who is on screen: a post was shared or deleted, or somebody blocked. */
    refreshProfile?(): unknown;
  }
}
