/** By the tool's key: how often it was used, and when last. */
export type UsoFerramenta = Record<string, { n: number; ultimo?: number | null }>;

/** A row of the list of accounts. */
export interface ContaStaff {
  sub: string;
  name: string;
  username: string;
  picture: string | null;
  demo: boolean;
  email: string;
  phone: string;
  city: string;
  tipo: 'profissional' | 'comum';
  profissional: boolean;
  pro_desde: number | null;
  pro_area: string | null;
  pro_cidade: string | null;
  selo_ativo: boolean;
  /** Null for who does not work here. */
  nivel_equipe: number | null;
  completo: boolean;
  uso: UsoFerramenta;
  created_at: number;
  signup_source: string | null;
  signup_device: string | null;
  last_seen: number | null;
  last_device: string | null;
  acessos: number;
  posts: number;
  denuncias: number;
  arquivado: boolean;
  bloqueado: boolean;
}

export interface ListaContas {
  users: ContaStaff[];
  /** Whether more accounts fit the filters than the list holds. */
  temMais: boolean;
}

/** All that the staff know of one account. */
export interface Ficha {
  usuario: {
    sub: string;
    name: string;
    username: string;
    email: string;
    phone: string;
    city: string;
    address: string;
    birthdate: string;
    gender: string;
    created_at: number;
    last_seen_at: number | null;
    profile_done: boolean;
    archived_at: number | null;
    blocked_at: number | null;
    /** Why the staff suspended it. */
    blocked_reason: string;
    selo_ativo: boolean;
    role: string | null;
  };
  cadastro: Partial<
    Record<
      | 'source'
      | 'utm_campaign'
      | 'utm_medium'
      | 'utm_source'
      | 'device'
      | 'browser'
      | 'os'
      | 'first_path'
      | 'referrer'
      | 'invited_by'
      | 'country'
      | 'region'
      | 'city',
      string | null
    >
  >;
  conta: Record<'posts' | 'comentarios' | 'seguidores' | 'seguindo' | 'anuncios' | 'mensagens' | 'acessos', number>;
  aparelhos: { device: string; n: number }[];
  equipe: { cargo: string; nivel: number; ativo: number } | null;
  profissional: { area: string; city: string; created_at: number | null } | null;
  selo: { ativo: boolean; ate: number | null };
  /** What was paid to the network. Only who works with money gets it. */
  dinheiro?: { total: number; compras: number };
  uso: UsoFerramenta;
  jornada: { ts: number; titulo: string; n: number }[];
  acessos: { created_at: number; path: string; device: string; source: string }[];
}

export interface PostFicha {
  id: number;
  created_at: number;
  body: string;
  denuncias: number;
}
