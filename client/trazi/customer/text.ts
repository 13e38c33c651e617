import { isPlace } from '../../../common/geo';
import { formatReais } from '../../../common/money';
import { withoutAccents } from '../../../common/text';

export { esc as traziEsc } from '../../../common/escape';

export const traziId = <E extends HTMLElement = HTMLElement>(id: string) => document.getElementById(id) as E | null;

/** Small letters without accents, to compare what people type. */
export const traziSemAcento = (text: string | null | undefined) => withoutAccents(text ?? '');

/** An amount in reais, which no line breaks in two. */
export const traziDinheiro = (reais: number | null | undefined) => formatReais(reais ?? 0).replace(' ', '\u00a0');

/** Whether these two say where something is. */
export const traziTemPonto = (lat: number | null | undefined, lng: number | null | undefined) => isPlace({ lat, lng });
