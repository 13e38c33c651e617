/** What the cross-posting channel holds of a member, drawn whole at every load. */
export interface TrEstado {
  destinos: TrDestino[];
  /** `telegram` is false where neither the server nor the member has a bot. */
  capacidades: { telegram: boolean };
  publicacoes: TrPublicacao[];
  fontes: TrFonte[];
  conectores: TrConector[];
  credenciais: TrCredencial[];
}

/** An outside channel, or an account on an outside network. */
export interface TrDestino {
  id: number;
  nome: string;
  plataforma: string;
  /** Without the "@"; empty for a private channel. */
  username: string;
  /** "inactive" has to be reconnected. */
  status: 'active' | 'inactive';
  erro: string;
}

/** A feed whose items come into the city's feed. */
export interface TrFonte {
  id: number;
  nome: string;
  url: string;
  /** Missing before the first reading. */
  ultimoSync?: number;
  importados: number;
  erro: string;
}

/** A network that the channel knows. */
export interface TrConector {
  tipo: string;
  nome: string;
  direcao: ('entrada' | 'saida')[];
  capacidades: string[];
  /** Names the mechanism. */
  metodo: string;
  estado: 'pronto' | 'sem_credencial' | 'planejado';
  /** Present where members can authorise the network. */
  autorizacao?: {
    oauth?: {
      /** Whether this server has the network's app. */
      disponivel: boolean;
      /** The settings that are still missing. */
      faltando: string[];
      doc: string;
    };
    token: { onde: string; placeholder: string; passos: string[]; doc: string };
    /** The return address to register at the network. */
    redirectUri: string;
  };
}

/** A stored authorisation; of its secret only a masked preview is ever sent. */
export interface TrCredencial {
  plataforma: string;
  username: string;
  conta: string;
  externalId: string;
  metodo: 'oauth' | 'token';
  status: 'valida' | 'invalida' | 'nao_testada' | 'expirada';
  previa: string;
  expiraEm?: number;
  validadaEm?: number;
  erro: string;
}

export interface TrPublicacao {
  id: number;
  criadaEm: number;
  /** When a scheduled one goes out. */
  saiEm?: number;
  status: 'agendada' | 'concluida' | 'parcial' | 'processando' | 'incerto' | 'falhou';
  /** Empty for media alone. */
  texto: string;
  alvos: TrAlvo[];
}

export interface TrAlvo {
  nome: string;
  /** "mantido": the text was too long for the network, and the member wanted it to stay here then. */
  status: 'pendente' | 'publicando' | 'publicado' | 'falha' | 'incerto' | 'mantido';
  /** What went wrong, or what became of a text that was too long. */
  erro: string;
}

/** What to do with a text that is too long for a network. */
export type Estrategia = 'encurtar' | 'sequencia' | 'manter';

/** How a publication would go out. */
export interface TrPlano {
  estrategia: Estrategia;
  destinos: {
    nome: string;
    /** The text's length as the network counts it. */
    peso: number;
    limite: number;
    bloqueios: { mensagem: string }[];
    avisos: string[];
    /** The single posts of a sequence. */
    partes?: string[];
    texto: string;
  }[];
  resumo: { bloqueados: number };
}
