/** What other features may call. */
export { renderPersonRow } from './person-row';

declare global {
  interface Window {
    /** The profile on screen, and what draws its posts, once that feature has run. */
    perfil?: { sub: string; data: { pinnedPost: import('../feed/records').Post | null } | null };
    loadProfilePosts?(reset: boolean): unknown;
  }
}
