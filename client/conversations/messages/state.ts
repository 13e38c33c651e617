import type { Conversation } from './records';

/** The other person of a conversation. */
export interface Peer {
  sub: string;
  name: string;
  picture: string | null;
  city: string;
  /** An account of the network itself: it takes messages and no calls. */
  oficial: boolean;
}

/** The screens of direct messages. It lives as long as the page. */
export const dm = {
  /** The conversation on screen, or the last one that was. */
  convId: null as number | null,
  /** Grows with each opening and leaving: a late answer knows that it is late. */
  opened: 0,
  /** Unknown until its profile has come. */
  peer: null as Peer | null,
  /** The newest message drawn; 0 while there is none. */
  lastMsgId: 0,
  /** Whether the conversation that opens next was tapped in the list: then the way back is a step back. */
  fromList: false,
  /** Those of the last list; none before the first. */
  convs: null as Conversation[] | null,
  filter: 'todas',
};

/** Whether an answer comes too late for what was opened when it was asked for. The address changes a moment before the view does. */
export const isLate = (opened: number) => opened !== dm.opened || !location.pathname.endsWith(`/${dm.convId}`);
