import { quando } from './format';
import type { TraziConfianca } from './records';

/** Warns whoever lets others wait in vain, as a driver or as a passenger. Empty for all who don't. */
export function standingText({ bloqueado, bloqueadoAte, motivoBloqueio, nivel, pontos }: TraziConfianca) {
  if (bloqueado) {
    const reason = motivoBloqueio ? ` (${motivoBloqueio})` : '';
    const end = bloqueadoAte ? ` até ${quando(bloqueadoAte)}` : '';
    return `Sua conta está temporariamente bloqueada${reason}${end}. Foi engano? Escreva para a Voralê.`;
  }
  if (nivel !== 'atencao') return '';
  return `Atenção: ${pontos} faltas seguidas no embarque. Com mais uma, sua conta para por um dia. Não vai poder ir? Cancele antes: isso não conta.`;
}
