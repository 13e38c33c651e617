/**
 * A number as the staff type it, with a comma or a point as its decimal mark; NaN for an empty field and for anything else,
 * such as "1.234,56": guessing what it means would book a wrong amount.
 */
export function typedNumber(typed: string) {
  const plain = typed.trim().replace(',', '.');
  const value = /^-?(\d+\.?\d*|\.\d+)$/.test(plain) ? Number(plain) : Number.NaN;
  return Number.isFinite(value) ? value : Number.NaN;
}

/** An amount in reais ("49,90", "50") in cents: 0 for an empty field, NaN for what is no amount; "1.234" may mean a thousand. */
export const typedCents = (typed: string) =>
  /[.,]\d{3}/.test(typed) ? Number.NaN : typed.trim() ? Math.round(typedNumber(typed) * 100) : 0;

/** The same, and throws what people read about a wrong one. */
export function requireCents(typed: string) {
  const cents = typedCents(typed);
  if (cents >= 0) return cents;
  throw new Error('Escreva o valor só com números e vírgula, como 49,90.');
}
