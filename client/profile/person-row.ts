import { showSignInHint } from '../shell/account/guest';
import { element, html } from '../shell/html';
import { api, showError } from '../shell/request';
import { state } from '../shell/state';
import { gerarAvatar } from '../shell/ui/avatar';

interface Listed {
  sub: string;
  name: string;
  picture: string | null;
  viewerFollows?: boolean;
}

/** Somebody in a list of people, with a button to follow them. */
export function renderPersonRow({ sub, name, picture, viewerFollows = false }: Listed): HTMLElement {
  const row = element(html`
    <div class="row">
      <span class="avatar"><img src="${picture || gerarAvatar(name)}" alt="" width="44" height="44" loading="lazy"></span>
      <a class="grow" href="/perfil?u=${encodeURIComponent(sub)}"><span class="name cut"><bdi>${name}</bdi></span></a>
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
    button.ariaBusy = 'true';
    try {
      const reply = await api(`/api/users/${encodeURIComponent(sub)}/follow`, { method: 'POST', key: crypto.randomUUID() });
      if (reply.unauthorized) showSignInHint();
      else draw(reply.following);
    } catch (error) {
      showError(error);
    } finally {
      button.ariaBusy = 'false';
    }
  });
  return row;
}
