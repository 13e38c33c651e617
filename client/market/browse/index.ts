import { addRequestsBox } from '../../feed';
import { cidadeLabel, onCity } from '../../shell/city';
import { must } from '../../shell/dom/query';
import { type Route, runIsolated } from '../../shell/router';
import { sessionKnown } from '../../shell/session';
import { state } from '../../shell/state';
import { initComposer, openListingForm } from '../composer';
import { toggleFavorito } from '../favourite';
import { drawFilters, initFilters, loadMarketCategories } from './filters';
import { isNarrowed, loadMarket, refreshMarket, showFavourites } from './grid';
import { loadDestaquesFeira } from './highlights';
import { loadMarketRules } from './rules';
import { view } from './view';

initFilters();
initComposer(() => {
  loadSurroundings();
  void loadListings();
});
must('#feira-favoritos', view).addEventListener('click', showFavourites);
must('#feira-anunciar', view).addEventListener('click', openListingForm);
view.addEventListener('click', ({ target }) => {
  const heart = (target as Element).closest<HTMLButtonElement>('[data-favorito]');
  if (heart) void toggleFavorito(heart, heart.dataset.favorito ?? '');
});
must('#feira-pedidos-linha', view).addEventListener('click', () => must('#feira-pedidos').scrollIntoView({ block: 'center' }));
showCityName();
onCity(() => {
  showCityName();
  if (state.view !== 'feira' || listedCity === state.city) return;
  listedCity = state.city;
  void loadListings();
});

/** The list of cities arrives a moment later, and is reported like another choice. */
let listedCity = '';

function showCityName() {
  must('#feira-cidade', view).textContent = cidadeLabel(state.city);
}

/** The grid brings the highlights along, unless a filter narrows it. */
function loadListings() {
  if (isNarrowed()) void loadDestaquesFeira();
  return loadMarket();
}

function loadSurroundings() {
  void loadMarketCategories();
  void loadMarketRules();
}

export async function showFeiraView({ returning }: Route) {
  await sessionKnown;
  const isSameCity = listedCity === state.city;
  listedCity = state.city;
  drawFilters();
  runIsolated(() => addRequestsBox(must('#feira-pedidos-lugar', view), 'feira-pedidos')); // its code may not arrive
  loadSurroundings();
  // Who comes back from a listing finds the cards at their place.
  await (returning && isSameCity ? refreshMarket() : loadListings());
}
