import type { VeiculoTrazi } from '../../trazi/records';

/** What the network charges, and for how long: names ending in "_cents" are money. */
export type PrecosPlataforma = Record<string, number>;

export interface Pagamento {
  id: string;
  created_at: number;
  /** Whatever is neither "badge" nor "market" is advertising. */
  kind: string;
  /** Who paid; a company may have no account. */
  name: string | null;
  username: string | null;
  sub: string | null;
  note: string;
  amount_cents: number;
  paga: boolean;
  /** For what buys nothing: whether the staff have returned the money. */
  devolucao?: 'pendente' | 'feita';
}

/** The newest payments, with how many there are in all and what they add up to. */
export interface PagamentosRecebidos {
  payments: Pagamento[];
  total: number;
  total_cents: number;
  /** The newest charges that nobody has paid yet, or those that were looked for. */
  cobrancas: Pagamento[];
}

/** The fares of rides and deliveries, and how the form calls them. */
export interface TarifasTrazi {
  categorias: VeiculoTrazi[];
  campos: string[];
  /** For categories and fields. */
  rotulos: Record<string, string>;
  precos: Record<string, Record<string, number>>;
}
