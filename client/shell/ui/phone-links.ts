const WHATSAPP = 'https://wa.me';

/** Country code, 0, area code and number, each in any of its spellings; other words and digits may stand around them. */
const BRAZILIAN =
  /(?<!\d)(?:((?:\+|00?)?\s?55)[\s().-]*)?\(?(?:0\)?[x\s.-]*)?\(?([1-9]\d)\)?[\s.-]*((?:9[\s.-]?\d{4}|[2-9]\d{3})[\s.-]*\d{4})(?!\d)/i;

/** The number that a contact holds, in digits; `country` is its code, where it has one. */
function readNumber(contato: string) {
  const [, country, area, number] = BRAZILIAN.exec(contato) ?? [];
  if (area && number) return { country: country && '55', national: area + number.replace(/\D/g, '') };
  const digits = contato.replace(/\D/g, '');
  if (digits.length < 10) return null;
  // No Brazilian number is that long without its country's code.
  return contato.trim().startsWith('+') || digits.length > 11 ? { country: digits, national: '' } : { national: digits };
}

/** The address of a chat on WhatsApp with the number that a contact holds; empty without one. */
export function linkWhatsApp(contato: string, texto = '') {
  const number = readNumber(contato);
  return number ? `${WHATSAPP}/${number.country ?? '55'}${number.national}${texto && `?text=${encodeURIComponent(texto)}`}` : '';
}

/** The address that calls the number; empty without one. */
export function linkTelefone(contato: string) {
  const number = readNumber(contato);
  return number ? `tel:${number.country ? `+${number.country}` : ''}${number.national}` : '';
}

/** The address that offers a text to anybody on WhatsApp. */
export const shareOnWhatsApp = (text: string) => `${WHATSAPP}/?text=${encodeURIComponent(text)}`;
