import { traziSemAcento } from '../text';
import { traziHome } from './state';

/** The mode that shows what was marked with a heart. */
export const FAVOURITES = '__favoritos';

/** Modes that gather several categories. */
const TRAZI_GRUPOS: Record<string, string[]> = {
  entregas: ['Mercado', 'Farmácia', 'Bebidas'],
  restaurante: ['Restaurantes', 'Restaurante', 'Pizza', 'Lanches', 'Padaria'],
};

/** The stores that the mode and the search let through, in the server's order. */
export function traziFiltrarLojas() {
  const { lojas, cat, q, favoritos } = traziHome;
  const group = Object.hasOwn(TRAZI_GRUPOS, cat) && TRAZI_GRUPOS[cat];
  const category = traziSemAcento(cat);
  const words = traziSemAcento(q).trim();
  return lojas.filter((loja) => {
    if (
      cat === FAVOURITES ? !favoritos.includes(loja.id) : group ? !group.includes(loja.cat) : cat && traziSemAcento(loja.cat) !== category
    )
      return false;
    return traziSemAcento([loja.nome, loja.cat, loja.tipo].join(' ')).includes(words);
  });
}
