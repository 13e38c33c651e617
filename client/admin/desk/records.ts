import type { PapelParceiro, StatusCadastro, VeiculoTrazi } from '../../trazi/records';

/** A verified driver whom the desk can call for a ride. */
export interface MotoristaDespacho {
  sub: string;
  nome: string;
  veiculo: string;
  placa: string;
  /** To the pickup; null where nobody knows. */
  km: number | null;
  online: boolean;
  /** False when the driver's category excludes the ride. */
  compativel: boolean;
  categoria: string;
  jaAvisado: boolean;
  ultimaOfertaEm: number | null;
  /** A phone number, as typed. */
  contato: string;
}

export interface CorridaDespacho {
  code: string;
  esperandoSeg: number;
  /** Every driver who could take it was asked. */
  esgotado: boolean;
  de: string;
  para: string;
  veiculo: string;
  /** In reais. */
  preco: number;
  km: number;
  passageiro: { nome: string; contato: string };
  rodada: number;
  avisados: number;
  /** Until the next driver is asked. */
  prazoSeg: number | null;
  motoristas: MotoristaDespacho[];
}

export interface Despacho {
  totalProcurando: number;
  corridas: CorridaDespacho[];
}

export interface CadastroTrazi {
  code: string;
  nome: string;
  status: StatusCadastro;
  papel: PapelParceiro;
  cidade?: string;
  contato?: string;
  observacoes?: string;
  /** Hundredths of a percent. */
  comissaoBps?: number;
  /** What the partner's store is called now, and whether the central has not seen that yet. */
  loja?: string;
  lojaNova?: boolean;
  /** Goes back with the decision on such a change: by then there may be another one. */
  visto?: string;
  /** What people see of somebody who drives or delivers: the name on the registration is for the central alone. */
  conta?: { nome: string; foto: string | null; carro: string };
  /** What somebody who drives or delivers is called and looks like, and how they want to. */
  rosto?: Record<'antes' | 'novo', { nome: string; foto: string | null }> | null;
}

export interface MotoristaTrazi {
  sub: string;
  name: string;
  username: string;
  vehicle: string;
  plate: string;
  city: string;
  online: boolean;
  /** Empty for every kind of ride. */
  categoria: VeiculoTrazi | '';
  corridas: number;
  ganhos_cents: number;
  verified: boolean;
}

/** Somebody who may not ride or drive for some days. */
export interface BloqueioTrazi {
  sub: string;
  name: string;
  username: string;
  papel: 'motorista' | 'passageiro';
  ate: number;
  pontos: number;
}

export interface MotoristasTrazi {
  motoristas: MotoristaTrazi[];
  bloqueios: BloqueioTrazi[];
  /** Of all drivers: the list ends at some number. */
  total: number;
  categorias: VeiculoTrazi[];
  rotulos: Record<string, string>;
}

export interface MensagemCentral {
  de: string;
  em: number;
  texto: string;
  /** What the partner sent and nobody has opened yet. It opens once. */
  arquivo?: { id: number; nome: string };
}

/** How many people signed up, rode once, and came back. */
export interface Funil {
  cadastros: number;
  primeira: number;
  segunda: number;
  taxaPrimeira: number;
  semPrimeira: number;
  taxaSegunda: number;
  semSegunda: number;
}

export interface AlertaOperacao {
  nivel: 'critico' | 'atencao';
  titulo: string;
  detalhe: string;
  desde: number;
  notificado_em?: number;
  avisos: number;
}

export interface Operacao {
  funil: { total: Funil; ultimos30: Funil };
  alertas: AlertaOperacao[];
  push: {
    configurado: boolean;
    enviados: number;
    falhas: number;
    taxaFalha: number;
    semInscricao: number;
    ofertasSemPush: number;
    ultimoErro?: { erro: string; em: number };
    criterio: string;
  };
  telegram: { pronto: boolean; canais: string[]; ultimoAvisoEm: number | null };
  regras: { corridaParadaMin: number; pedidoSemEntregadorMin: number; cooldownMin: number };
}
