export type MessageKind = 'text' | 'image' | 'audio' | 'file';

/** A conversation as the list shows it: who is on the other side, and what was said last. */
export interface Conversation {
  id: number;
  peer_name: string;
  /** The network has none, nor has whoever is not to be met any more. */
  peer_handle: string | null;
  peer_picture: string | null;
  last_kind: MessageKind;
  last_sender: string;
  last_body: string;
  /** When the last message's file was opened; null while it was not. */
  last_opened_at: number | null;
  last_at: number;
  unread: number;
  /** The two may not talk any more: what they have written about a deal is left to read. */
  closed: boolean;
}

/** A file that waits to be opened: its message, and who sent it. */
export interface PendingMedia {
  mid: number;
  who: string;
}

/** The reply of "/api/conversations". */
export interface ConversationList {
  conversations: Conversation[];
  /** Unread messages in all of them. */
  unreadTotal: number;
  siq: PendingMedia[];
}

/** The reply of whatever opens a conversation with somebody: where it is, or why there is none. */
export interface ConvAbertura {
  convId?: number;
  error?: string;
}

/** Somebody to write to; `city` is a name, not a slug. */
export interface Contact {
  sub: string;
  name: string;
  /** The network has none. */
  handle: string | null;
  picture: string | null;
  city: string;
}

/** A direct message. Text stays; a file opens once. */
export interface DmMessage {
  /** Grows with time. */
  id: number;
  sender_sub: string;
  kind: MessageKind;
  body: string;
  created_at: number;
  /** When the other person had read up to here; null while they have not. */
  read_at: number | null;
  /** The message that it replies to. */
  reply_to: number | null;
  reply_sub: string | null;
  reply_kind: MessageKind | null;
  reply_body: string | null;
  opened_at: number | null;
  media_name: string;
  media_size: number;
  duration_ms: number;
  /** The idempotency key of the viewer's own message; empty for the other person's. */
  key: string;
}

/** The reply of a conversation's messages, the oldest first. */
export interface DmMessages {
  messages: DmMessage[];
  peerSub: string;
  /** The viewer's newest message that the other person has read; 0 for none. */
  peerReadMaxId: number;
  peerTyping: boolean;
  /** The viewer's view-once files that wait to be opened. */
  unopened: number[];
  /** Only reading is left, and nothing of the other one's profile but the name. */
  closed?: { name: string; isGone: boolean };
  /** Newer messages are left: ask again with `after`. */
  more?: boolean;
  /** On a first load: leads to the messages before it. */
  olderCursor: string | null;
}

/** The reply of a conversation's messages before a cursor, the oldest first. */
export interface OlderDmMessages {
  messages: DmMessage[];
  nextCursor: string | null;
}
