export interface Contagem {
  nome: string;
  n: number;
}

/** What one day brought. */
export interface DiaAudiencia {
  /** "2026-12-26" */
  day: string;
  views: number;
  visitors: number;
  signups: number;
}

export interface Audiencia {
  desde: string;
  resumo: {
    visitas: number;
    mediaDiaria: number;
    visitantes: number;
    baseDeVisitantes: number;
    sessoes: number;
    paginasPorVisita: number;
    ativos: number;
    novos: number;
  };
  hoje: Omit<DiaAudiencia, 'day'>;
  /** Each list has the most frequent first. */
  dispositivos: Contagem[];
  navegadores: Contagem[];
  sistemas: Contagem[];
  origens: Contagem[];
  paginas: Contagem[];
  /** The oldest first. */
  serie: DiaAudiencia[];
  recentes: { created_at: number; name: string | null; path: string; device: string; browser: string; source: string }[];
  cadastros: { created_at: number; name: string; sub: string; source: string | null; device: string | null; utm_source: string | null }[];
}

export interface Metricas {
  /** Accounts that were here within a day, a week and thirty days. */
  dau: number;
  wau: number;
  mau: number;
  usuariosTotal: number;
  posts30d: number;
  postsTotal: number;
  /** In percent. */
  retencaoD7: number;
  cohortTotal: number;
  cohortRetidos: number;
  porCidade: { city: string; n: number }[];
  cadastrosPorDia: { dia: string; n: number }[];
}
