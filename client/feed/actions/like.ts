import { showSignInHint } from '../../shell/account/guest';
import { prefersReducedMotion } from '../../shell/device/platform';
import { sendToggle } from '../../shell/net/toggle';
import { state } from '../../shell/state';

export interface Likes {
  /** Whether the reader is one of them. */
  liked: boolean;
  count: number;
}

interface LikeTap {
  button: HTMLElement;
  path: string;
  body: object;
  from: Likes;
  draw(likes: Likes): void;
}

const POP_MS = 400;
const VIBRATION_MS = 15;

/** Likes a post or a comment, or undoes that. Throws, after the rollback, where the server did not take it. */
export async function toggleLike({ button, from, ...toggle }: LikeTap) {
  if (!state.user) return showSignInHint('curtir');
  const to = { liked: !from.liked, count: Math.max(0, from.count + (from.liked ? -1 : 1)) };
  if (to.liked) {
    navigator.vibrate?.(VIBRATION_MS);
    if (!prefersReducedMotion()) button.animate({ scale: [1, 1.3, 1] }, POP_MS);
  }
  await sendToggle({
    ...toggle,
    from,
    to,
    confirmed: ({ reaction }: { reaction: 'like' | null }) => ({ ...to, liked: reaction === 'like' }),
  });
}
