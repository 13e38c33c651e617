import { showSignInHint } from '../shell/account/guest';
import { element, html } from '../shell/html';
import { sendToggle } from '../shell/net/toggle';
import { showError } from '../shell/request';
import { state } from '../shell/state';
import { avatar, profileUrl } from '../shell/ui/avatar';

interface ListedPerson {
  sub: string;
  name: string;
  picture: string | null;
  viewerFollows?: boolean;
}

/** Somebody in a list of people, with a button to follow them. */
export function renderPersonRow({ sub, name, picture, viewerFollows = false }: ListedPerson): HTMLElement {
  const row = element(html`
    <div class="row">
      ${avatar(name, picture)}
      <a class="grow" href="${profileUrl(sub)}"><span class="name cut"><bdi>${name}</bdi></span></a>
      ${sub !== state.user?.sub && html`<button class="btn quiet small"></button>`}
    </div>`);
  const button = row.querySelector('button');
  if (!button) return row;

  const draw = (following: boolean) => {
    button.textContent = following ? 'Seguindo ✓' : 'Seguir';
    button.ariaLabel = `${following ? 'Seguindo' : 'Seguir'} ${name}`;
    button.ariaPressed = String(following);
  };
  draw(viewerFollows);
  button.addEventListener('click', async () => {
    if (!state.user) return showSignInHint();
    const from = button.ariaPressed === 'true';
    const path = `/api/users/${encodeURIComponent(sub)}/follow`;
    await sendToggle({ path, from, to: !from, draw, confirmed: (reply: { following: boolean }) => reply.following }).catch(showError);
  });
  return row;
}
