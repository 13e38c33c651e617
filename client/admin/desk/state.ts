import type { CadastroTrazi } from './records';

/** The registrations that the queue shows, and the code of the one whose chat is open. */
export const traziEstado: { parceiros: CadastroTrazi[]; papo: string | null } = { parceiros: [], papo: null };

export const TRAZI_CATEGORIA_NOME: Record<string, string> = { moto: 'Moto', economico: 'Econômico', carro: 'Carro' };
