import type { AcessoStaff } from '../records';

/** Who works here, as the server said at the start. */
export const ACESSO: AcessoStaff = { sub: '', nome: '', cargo: '', nivel: 0, permissoes: [] };

export const pode = (permission: string) => ACESSO.permissoes.includes(permission);
