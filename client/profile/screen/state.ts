import type { Profile } from '../records';

export type Tab = 'posts' | 'reposts' | 'comments' | 'saved';

/** The profile on screen. It lives as long as the page. */
export const perfil = {
  /** As the address names it: an id, or "@" and a handle. */
  sub: '',
  data: null as Profile | null,
  /** Stays when another profile is opened. */
  tab: 'posts' as Tab,
  /** Of the list's next page. */
  cursor: null as string | null,
  /** What the editor has not saved yet: undefined leaves the picture as it is, null removes it. */
  pendingPicture: undefined as string | null | undefined,
  pendingCover: undefined as string | null | undefined,
};

window.perfil = perfil;
