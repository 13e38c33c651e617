import { showSignInHint } from '../shell/account/guest';
import { post } from '../shell/request';
import { state } from '../shell/state';
import { avisoRapido } from '../shell/toast';
import { withBusyButton } from '../shell/ui/busy-button';

/**
 * Keeps a listing among the viewer's favourites, or takes it out. The heart shows what the server has stored, and asks for the opposite of what it shows:
 * it may not know yet what another one has sent.
 */
export async function toggleFavorito(button: HTMLButtonElement, id: number | string) {
  if (!state.user) return showSignInHint('curtir');
  await withBusyButton(button, async () => {
    const { favorito } = await post<{ favorito: boolean }>(`/api/market/${id}/favorito`, { on: button.ariaPressed !== 'true' });
    for (const heart of document.querySelectorAll(`[data-favorito="${id}"]`)) heart.ariaPressed = String(favorito);
    avisoRapido(favorito ? 'Salvo nos favoritos ❤️' : 'Removido dos favoritos');
  });
}
