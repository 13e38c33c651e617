import type { Person, Post } from '../post';

/** What a search finds. Only the lists that were asked for are filled. */
export interface Found {
  users: Person[];
  groups: { id: number; name: string; city: string; members: number }[];
  posts: Post[];
}
