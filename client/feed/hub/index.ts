import { $ } from '../../shell/dom/query';
import { put } from '../../shell/html';
import { abrirDescubra } from '../discover/open';
import { reopen, square } from './markup';
import { initPracaMomento } from './tips';
import './hub.css';

export { initMarcas } from './brands';

const CLOSED = 'vorale_praca_hub_recolhido';

/** Draws the doors to the rest of the network above the feed, with their tips, and makes them work. */
export function initPracaHub() {
  const hub = $('#praca-destaque-hub') as HTMLElement;
  const bar = $('#praca-hub-reabrir-bar') as HTMLElement;
  put(hub, square);
  put(bar, reopen);
  void initPracaMomento();

  /** The page's root says it, so that the next first frame leaves no room for what is closed. */
  const close = (closed: boolean) => {
    document.documentElement.toggleAttribute('data-hub-closed', closed);
    localStorage.setItem(CLOSED, closed ? '1' : '0');
    if (closed) localStorage.setItem('vorale_atalhos_recolhido', '1');
    else localStorage.removeItem('vorale_atalhos_recolhido');
    $('button', closed ? bar : hub)?.focus({ preventScroll: true });
  };
  $('#btn-fechar-praca-hub')?.addEventListener('click', () => close(true));
  $('#btn-reabrir-praca-hub')?.addEventListener('click', () => close(false));
  $('[data-eco="perto"]', hub)?.addEventListener('click', () => abrirDescubra('perto'));
  $('[data-eco="pessoas"]', hub)?.addEventListener('click', showPeople);
}

/** People to follow stand beside the feed; without that column, Discover shows who is busy. */
function showPeople() {
  const people = $('#aside-quem-seguir');
  if (people?.checkVisibility()) people.scrollIntoView({ behavior: 'smooth', block: 'center' });
  else abrirDescubra('acontecendo');
}
