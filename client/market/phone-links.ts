const WHATSAPP = 'https://wa.me';

/** The address of a chat on WhatsApp with the number that a contact holds; empty without one. */
export function linkWhatsApp(contato: string, texto = '') {
  const digits = contato.replace(/\D/g, '');
  if (digits.length < 10) return '';
  const number = digits.startsWith('55') && digits.length >= 12 ? digits : `55${digits}`;
  return `${WHATSAPP}/${number}${texto && `?text=${encodeURIComponent(texto)}`}`;
}

/** The address that calls the number; empty without one. */
export const linkTelefone = (contato: string) => (contato.replace(/\D/g, '').length >= 10 ? `tel:${contato.replace(/[^\d+]/g, '')}` : '');
