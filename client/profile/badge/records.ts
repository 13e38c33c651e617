import type { PixCharge } from '../../shell/records';

export type Plano = 'mensal' | 'anual';

/** What the paid badge costs. */
export interface SeloPrecos {
  mensalCents: number;
  mensalDias: number;
  anualCents: number;
  anualDias: number;
  /** Why nobody can pay them now. */
  fechado?: string;
  /** No charge needs a CPF or CNPJ. */
  semCpf?: boolean;
}

/** A member's badge. */
export interface SeloStatus {
  seloAtivo: boolean;
  /** When it ends; missing for one without an end. */
  badgeUntil?: number;
  /** Begun days count as whole ones. */
  diasRestantes?: number;
  precos: SeloPrecos;
  /** The prices for one of the first drivers. */
  pilotoFundador?: { mensalComDescontoCents: number; anualComDescontoCents: number };
}

export interface SeloCharge extends PixCharge {
  plano: Plano;
}

/** The state of a charge. */
export interface PagamentoSelo {
  status: 'pago' | 'pendente' | 'anulado';
  paid: boolean;
  /** Why a void one buys nothing. */
  aviso?: string;
}
