import { onCity } from '../shell/city';
import { $ } from '../shell/dom/query';
import { html, put } from '../shell/html';
import { state } from '../shell/state';
import { startCities } from './cities';
import { drawCityNames } from './cities/name';
import { loadFeed, showFeed } from './list';
import { startBoard } from './list/board';

export function startFeed() {
  const hour = new Date().getHours();
  put($('#hello') as HTMLElement, html`${hour < 12 ? 'Bom dia' : hour < 18 ? 'Boa tarde' : 'Boa noite'},`);
  startCities();
  startBoard();
  onCity(drawCityNames);
  onCity(() => state.view === 'plaza' && showFeed()); // other views find it done when they come back

  $('#btn-more')?.addEventListener('click', () => loadFeed());
  $('#feed')?.addEventListener('click', ({ target }) => {
    if ((target as Element).closest('[data-do="reload-feed"]')) void loadFeed(true);
  });
}
