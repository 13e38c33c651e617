import type { Badge } from '../../shell/records';
import type { Conversation } from './records';

/** The other person of a conversation. */
export interface Peer {
  sub: string;
  name: string;
  badge: Badge | null;
  picture: string | null;
  city: string;
  username: string;
  created_at: number;
  /** An account of the network itself: it takes messages and no calls. */
  oficial: boolean;
  /** Nothing is left of them here but the name: the two may not talk any more. */
  closed?: boolean;
}

/** The state of the direct-message screens. It lives as long as the page. */
export const dm = {
  /** The conversation on screen, or the last one that was. */
  convId: null as number | null,
  /** The signal of that conversation's route: aborted once it has been left. */
  signal: AbortSignal.abort(),
  /** Null until the profile has arrived. */
  peer: null as Peer | null,
  /** The newest message drawn; 0 while there is none. */
  lastMsgId: 0,
  /** Whether the conversation that opens next was tapped in the list: its back arrow then steps back in the history. */
  fromList: false,
  /** From the last list reply; null before the first. */
  convs: null as Conversation[] | null,
  filter: 'todas',
};
