/** An open room, or a private group that only its members read. */
export interface Group {
  id: number;
  name: string;
  about: string;
  /** A slug, or "todas" for the whole country. */
  city: string;
  tipo: 'publica' | 'privada';
  /** What it is about: a key of `TEMAS_SALA`, else of `ROTULO_TIPO`. */
  tema: string;
  kind: string;
  /** People who have it open now. */
  online: number;
  members: number;
  last_message: string;
}

/** Somebody who asked to join, or was invited. */
export interface Candidate {
  sub: string;
  name: string;
  username: string;
}

export interface Member {
  sub: string;
  name: string;
  picture: string | null;
  role: 'dono' | 'admin' | 'membro';
}

/** The reply of "/api/groups/<id>". The lists are for those whom they concern, and empty for all others. */
export interface GrupoDetalhe {
  group: Group;
  members: Member[];
  online: number;
  viewerIsOwner: boolean;
  /** Has the owner's rights: also an administrator while the owner is suspended. */
  viewerLeads: boolean;
  viewerCanModerate: boolean;
  /** Whose the group is once the viewer, its owner, has left. */
  herdeiro: string;
  isMember: boolean;
  /** "pedido" while the viewer waits to be let in. */
  meuStatus: 'pedido' | '';
  pedidos: Candidate[];
  convites: Candidate[];
}

/** An invitation as the invited person gets it. */
export interface Convite {
  id: number;
  group_name: string;
  invited_by_name: string;
  invited_by_handle: string;
  invited_by_sub?: string;
}

/** How somebody appears in a room: without any of this as their account, else under a nickname. */
export interface Identidade {
  comoVisitante?: true;
  apelido?: string;
  /** The visitor's id; the server binds it to one browser and account. */
  guestId?: string;
}

/** Somebody who has a room open. */
export interface Participante {
  pkey: string;
  nome: string;
  apelido: 0 | 1;
  picture: string | null;
}

/** The reply to a presence heartbeat. */
export interface Presenca {
  online: number;
  participantes: Participante[];
  /** The viewer's own `pkey`. */
  eu: string;
}

export interface GroupMessage {
  /** Grows with time. */
  id: number;
  /** An account, or "guest:" and the visitor's id. */
  sender_sub: string;
  sender_name: string;
  sender_picture: string | null;
  /** 1 for a visitor. */
  apelido: 0 | 1;
  body: string;
  created_at: number;
  /** The message that it replies to. */
  reply_to: number | null;
  reply_name: string;
  /** 1 where a visitor wrote it. */
  reply_apelido: 0 | 1;
  reply_body: string;
  /** The idempotency key of the viewer's own message; empty for everybody else's. */
  key: string;
}

/** The reply of a room's messages, the oldest first. */
export interface GroupMessages {
  messages: GroupMessage[];
  /** Leads to the messages before these; null where there are none. */
  nextCursor: string | null;
  /** Newer ones are left: ask again. */
  more?: boolean;
  /** Ids of messages that the staff have deleted of late. */
  removed?: number[];
}

/** A report as a group's moderators read it. */
export interface Denuncia {
  target_nome: string;
  target_sub: string;
  reason: string;
  created_at: number;
  message_body: string;
}

export type Resposta = 'vou' | 'talvez' | 'nao';

/** A meetup of a group. */
export interface Encontro {
  id: number;
  title: string;
  starts_at: number;
  place: string;
  /** How many will come. */
  going: number;
  my_answer: Resposta | null;
  creator_name: string;
  creator_sub: string;
}
