import { abrirPapoCom } from '../conversations';
import { tabStorage } from '../shell/device/storage';
import { state } from '../shell/state';

const WHATSAPP = 'https://wa.me';

/** What a conversation's first message is suggested from; the conversation reads it once. */
const CONTEXT_KEY = 'vorale.dm.contexto';

/** Opens the conversation with somebody, about a listing or, as from their storefront, about nothing in particular. */
export async function abrirConversaCom(sub: string, _nome = '', anuncio?: { id: number; title: string; price: string }) {
  if (state.user && anuncio?.id) tabStorage.setJson(CONTEXT_KEY, { sub, ...anuncio });
  else if (state.user) tabStorage.remove(CONTEXT_KEY);
  return abrirPapoCom(sub);
}

/** The address of a chat on WhatsApp with the number that a contact holds; empty without one. */
export function linkWhatsApp(contato: string, texto = '') {
  const digits = contato.replace(/\D/g, '');
  if (digits.length < 10) return '';
  const number = digits.startsWith('55') && digits.length >= 12 ? digits : `55${digits}`;
  return `${WHATSAPP}/${number}${texto && `?text=${encodeURIComponent(texto)}`}`;
}

/** The address that calls the number; empty without one. */
export const linkTelefone = (contato: string) => (contato.replace(/\D/g, '').length >= 10 ? `tel:${contato.replace(/[^\d+]/g, '')}` : '');
