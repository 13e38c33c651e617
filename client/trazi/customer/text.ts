import { isPlace } from '../../../common/geo';
import { withoutAccents } from '../../../common/text';
import { dinheiro } from '../format';

export { esc as traziEsc } from '../../../common/escape';

export const traziId = <E extends HTMLElement = HTMLElement>(id: string) => document.getElementById(id) as E | null;

/** Small letters without accents, to compare what people type. */
export const traziSemAcento = (text: string | null | undefined) => withoutAccents(text ?? '');

/** An amount in reais. */
export const traziDinheiro = (reais: number | null | undefined) => dinheiro(reais ?? 0);

/** Whether these two say where something is. */
export const traziTemPonto = (lat: number | null | undefined, lng: number | null | undefined) => isPlace({ lat, lng });
