import { fmtReais, parseReais, reaisToCents } from '../../../common/money';
import { initials } from '../../../common/text';
import { DAY_MS, HOUR_MS } from '../../../common/time';
import { html } from '../../shell/html';
import { serverNow } from '../../shell/net/clock';

/** A price in reais, as "R$ 1.200"; creators may name none. */
export const dinheiro = (reais: number | undefined) => (reais ? fmtReais(reaisToCents(reais)) : 'a combinar');

/** A typed price, 0 for an empty field: creators and vacancies know no centavos. */
export function requireWholeReais(typed = '') {
  const reais = parseReais(typed);
  if (Number.isInteger(reais)) return reais;
  throw new Error('Escreva o valor em reais, sem centavos, como 350.');
}

const rounded = (value: number) => value.toFixed(value < 10 ? 1 : 0).replace('.', ',');

/** "1,5 mil", "15 mil", "2,5 mi" */
export function compacto(count: number) {
  if (count >= 1_000_000) return `${rounded(count / 1_000_000)} mi`;
  return count >= 1000 ? `${rounded(count / 1000)} mil` : String(count);
}

/** They stand in for a picture. */
export const iniciais = (name: string) => initials(name) || '?';

export const nota = ({ nota, avaliacoes }: { nota: number; avaliacoes: number }) =>
  avaliacoes ? html`<span class="rating">${String(nota).replace('.', ',')}\u00a0★\u00a0(${avaliacoes})</span>` : 'sem\u00a0avaliações';

/** How long ago, in whole hours and days. */
export function quando(time: number) {
  const age = serverNow() - time;
  if (age < HOUR_MS) return 'agora';
  return age < DAY_MS ? `há ${Math.floor(age / HOUR_MS)} h` : `há ${Math.floor(age / DAY_MS)} d`;
}
