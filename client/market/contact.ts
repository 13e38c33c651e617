import { abrirPapoCom } from '../conversations';
import { tabStorage } from '../shell/device/storage';
import { state } from '../shell/state';

/** What a conversation's first message is suggested from; the conversation reads it once. */
const CONTEXT_KEY = 'vorale.dm.contexto';

/** Opens the conversation with somebody, about a listing or, as from their storefront, about nothing in particular. */
export async function abrirConversaCom(sub: string, _nome = '', anuncio?: { id: number; title: string; price: string }) {
  if (state.user && anuncio?.id) tabStorage.setJson(CONTEXT_KEY, { sub, ...anuncio });
  else if (state.user) tabStorage.remove(CONTEXT_KEY);
  return abrirPapoCom(sub);
}
