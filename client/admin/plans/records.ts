export type PublicoPlano = 'todos' | 'motorista' | 'entregador' | 'comercio' | 'profissional';

/** Something that can be subscribed to. */
export interface PlanoTrazi {
  code: string;
  nome: string;
  publico: PublicoPlano;
  precoCents: number;
  dias: number;
  anualCents: number;
  anualDias: number;
  ordem: number;
  /** Open to new subscribers. */
  ativo: boolean;
  entitlements: Record<string, unknown>;
}

export interface Assinatura {
  nome: string;
  email: string;
  sub: string;
  plano: { nome: string; code: string } | null;
  /** Over or suspended. */
  vencida: boolean;
  /** The same in words. */
  status: string;
  /** Null for one without an end. */
  fimPeriodo: number | null;
}

export interface Fatura {
  nome: string;
  plano: string;
  valorCents: number;
  status: string;
  vencimento: number;
  gateway: string | null;
}

export interface PlanosTrazi {
  planos: PlanoTrazi[];
  resumo: { total: number; ativas: number; inadimplentes: number; receitaMensalCents: number };
  assinaturas: Assinatura[];
  faturas: Fatura[];
}

/** Who serves a part of the map. */
export interface ProvedorMapa {
  rotulo?: string;
  ativo?: string;
  /** A public service, by courtesy. */
  publico?: boolean;
  detalhe?: string;
  photon?: string;
}

/** What a provider gives for free each month, and how much of it is used. */
export interface FranquiaMapa {
  rotulo: string;
  nivel?: 'ok' | 'atencao' | 'critico';
  percentual: number;
  unidades: number;
  limite: number;
  /** Calls at the month's end, if it goes on like this. */
  projecao?: number;
  ritmoDia?: number;
  estoura?: boolean;
  estouraEm?: number;
}

export interface UsoMapas {
  provedores?: { tiles?: ProvedorMapa; geocodificacao?: ProvedorMapa; rotas?: ProvedorMapa };
  aprendizado: { enderecos: number; firmes: number };
  itens: { provedor: string; operacao: string; chamadas: number; noMes: number; franquia?: FranquiaMapa; ultima: number | null }[];
  franquias: FranquiaMapa[];
  totalChamadas: number;
  fimMes: number;
  diasCorridos: number;
}
