/** The figures above the panel. */
export interface Resumo {
  acessosHoje: number;
  visitantesHoje: number;
  sessoesHoje: number;
  acessosMes: number;
  visitantesMes: number;
  /** Browsers since the start. */
  baseVisitantes: number;
  usuarios: number;
  usuariosDemo: number;
  novos7: number;
  posts: number;
  postsDemo: number;
  comentarios: number;
  denuncias: number;
  /** Drivers, couriers and stores that wait for the central. */
  cadastros: number;
  bloqueados: number;
  selos: number;
  selosDemo: number;
  adsAtivos: number;
  /** Without the right to see money, neither amount is there. */
  receitaOculta: boolean;
  receitaCents?: number;
  receita30Cents?: number;
  porCidade: { city: string; n: number }[];
  precos: PrecosPlataforma;
  perfis: Record<'comuns' | 'profissionais' | 'profissionaisComSelo' | 'comSelo' | 'equipe', number>;
  /** Accounts that have used a tool. */
  usoPorPerfil: { nome: string; total: number; comuns: number; profissionais: number }[];
}

/** What a highlight in the market costs, and how long listings stay. */
export interface PrecosPlataforma {
  anuncioPago: number;
  diasAnuncioPago: number;
  diasAnuncioGratis: number;
}
