import { showSignInHint } from '../shell/account/guest';
import { $ } from '../shell/dom/query';
import { fmtCount } from '../shell/format';
import { html } from '../shell/html';
import { sendToggle } from '../shell/net/toggle';
import { state } from '../shell/state';
import type { Profile } from './records';

interface Followable {
  sub: string;
  name: string;
  viewerFollows?: boolean;
}

const label = (following: boolean) => (following ? 'Seguindo ✓' : 'Seguir');
const spokenLabel = (following: boolean, name = '') => `${following ? 'Seguindo' : 'Seguir'} ${name}`;

/** A button that follows somebody, or stops following them. It works wherever it is drawn. */
export const followButton = ({ sub, name, viewerFollows = false }: Followable) => html`
  <button class="btn quiet small" data-follow="${sub}" data-name="${name}" aria-pressed="${viewerFollows}" aria-label="${spokenLabel(viewerFollows, name)}">${label(viewerFollows)}</button>`;

/** Makes a button of the page follow somebody else from now on. */
export function bindFollowButton(button: HTMLElement, { sub, name, viewerFollows = false }: Followable) {
  Object.assign(button.dataset, { follow: sub, name });
  drawFollowButton(button, viewerFollows);
}

function drawFollowButton(button: HTMLElement, following: boolean) {
  button.textContent = label(following);
  button.ariaLabel = spokenLabel(following, button.dataset.name);
  button.ariaPressed = String(following);
}

/** Follows or unfollows at once; a failure takes it back and is thrown. */
export async function toggleFollow(button: HTMLElement) {
  if (!state.user) return showSignInHint();
  const sub = button.dataset.follow ?? '';
  const from = button.ariaPressed === 'true';
  await sendToggle({
    path: `/api/users/${encodeURIComponent(sub)}/follow`,
    from,
    to: !from,
    draw: (following) => drawFollow(sub, following),
    confirmed: (reply: { following: boolean }) => reply.following,
  });
}

/** The same person may stand in several lists. The profile that is open counts along: its followers, or on one's own whom one follows. */
function drawFollow(sub: string, following: boolean) {
  const changed = [...document.querySelectorAll<HTMLElement>('[data-follow]')].filter(
    (button) => button.dataset.follow === sub && button.ariaPressed !== String(following),
  );
  for (const button of changed) drawFollowButton(button, following);
  const shown = window.perfil?.data;
  if (shown?.isMe && changed.length) count(shown, 'following', following);
  if (shown?.profile.sub !== sub || shown.viewerFollows === following) return;
  shown.viewerFollows = following;
  count(shown, 'followers', following);
}

function count({ counts }: Profile, side: 'followers' | 'following', following: boolean) {
  counts[side] = Math.max(0, counts[side] + (following ? 1 : -1));
  $(`#pc-${side}`)?.replaceChildren(fmtCount(counts[side]));
}
