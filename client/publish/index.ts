import { loadFeed } from '../feed';
import { type Draft, keepDraft } from '../shell/draft';
import { showSignInHint } from '../shell/guest';
import { $ } from '../shell/helpers';
import { api, explain } from '../shell/request';
import { onSession } from '../shell/session';
import { state } from '../shell/state';
import { avisoRapido } from '../shell/toast';

/** The composer at the top of the feed. */
export function startComposer() {
  const form = $<HTMLFormElement>('#composer') as HTMLFormElement;
  const body = $<HTMLTextAreaElement>('#composer-text') as HTMLTextAreaElement;
  const button = $<HTMLButtonElement>('button', form) as HTMLButtonElement;

  let draft: Draft;
  onSession((user) => {
    body.disabled = button.disabled = !user;
    body.placeholder = user ? 'No que você está pensando?' : 'Entre para publicar na Vedaz Idezave…';
    draft = keepDraft(body, 'post');
  });

  form.addEventListener('submit', async (event) => {
    event.preventDefault();
    if (!body.value.trim()) return body.focus();
    body.readOnly = button.disabled = true; // what somebody typed now would be dropped with the rest
    button.ariaBusy = 'true';
    try {
      const reply = await api('/api/posts', {
        method: 'POST',
        body: JSON.stringify({ body: body.value, city: state.city }),
        key: draft.key,
      });
      if (reply.unauthorized) throw new Error('Sua sessão terminou. Entre de novo para publicar.');
      draft.drop();
      avisoRapido('Publicado');
      await loadFeed(true);
    } catch (error) {
      explain(error);
    } finally {
      body.readOnly = button.disabled = false;
      button.ariaBusy = null;
    }
  });

  // "Publicar" in the bottom bar leads to the feed, where a member goes on writing; a guest is invited.
  $('#nav-publish')?.addEventListener('click', (event) => {
    if (state.user) return requestAnimationFrame(() => body.focus());
    event.preventDefault();
    void showSignInHint('publicar');
  });
}
