import { followKeyboard } from '../../shell/dom/keyboard';
import { must } from '../../shell/dom/query';
import { get, isMissing, refusalText } from '../../shell/request';
import { goBack, type Route } from '../../shell/router';
import { sessionKnown } from '../../shell/session';
import { avisoRapido } from '../../shell/toast';
import type { FlashDebateSala } from '../records';
import { restoreChatDraft } from './actions';
import { loadDebates } from './list';
import { openRoom } from './room';
import { view } from './view';

followKeyboard();
must('#debate-voltar', view).addEventListener('click', () => goBack());

/** Shows the list of debates, or the room that the address names. A room lasts until the next navigation. */
export async function showDebateView({ query, signal }: Route) {
  const code = query.get('d') || query.get('code');
  showParts(!!code);
  if (!code) return void loadDebates(signal);
  const room = must('#debate-sala', view);
  room.hidden = true; // until there is something in it
  must('#debate-tema', view).textContent = 'Abrindo o debate…';
  const request = get<FlashDebateSala>(`/api/flash-debates/${encodeURIComponent(code)}`, { signal });
  const [reply] = await Promise.all([request.catch(nullIfMissing), sessionKnown]);
  if (signal.aborted) return;
  if (!reply) {
    avisoRapido('Este debate não existe mais.', 4000);
    history.replaceState(history.state, '', '/debate');
    showParts(false);
    return void loadDebates(signal);
  }
  room.hidden = false;
  openRoom(reply, signal);
  restoreChatDraft();
}

function nullIfMissing(error: unknown) {
  if (isMissing(error)) return null;
  throw new Error(refusalText(error, 'Erro ao abrir debate.'));
}

function showParts(inRoom: boolean) {
  view.toggleAttribute('data-room', inRoom);
  view.dataset.theme = inRoom ? 'dark' : ''; // as around any film
  for (const part of view.querySelectorAll<HTMLElement>('.in-list')) part.hidden = inRoom;
  for (const part of view.querySelectorAll<HTMLElement>('.in-room')) part.hidden = !inRoom;
}
