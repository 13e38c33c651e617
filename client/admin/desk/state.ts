import { VEHICLE_NAMES } from '../../../common/vehicles';
import type { CadastroTrazi } from './records';

/** The registrations that the queue shows, and the code of the one whose chat is open. */
export const traziEstado: { parceiros: CadastroTrazi[]; papo: string | null } = { parceiros: [], papo: null };

export const TRAZI_CATEGORIA_NOME: Record<string, string> = VEHICLE_NAMES;
