import type { AcessoStaff } from '../records';

/** Who works here, as the server said at the start. */
export const ACESSO: AcessoStaff = { sub: '', nome: '', cargo: '', nivel: 0, permissoes: [] };

/** From this level on somebody does everything, and changes the staff. */
export const TOP_LEVEL = 100;

export const pode = (permission: string) => ACESSO.permissoes.includes(permission);
