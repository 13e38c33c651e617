export type DebateSide = 'A' | 'B';
export type DebateFormat = 'split' | 'spotlight' | 'teams' | 'director';
export type TurnType = 'speech' | 'reply' | 'rejoinder';

/** A live debate, as the list and its room show it. */
export interface FlashDebate {
  code: string;
  title: string;
  /** The handle of who began it. */
  creator: string;
  description: string | null;
  category: string | null;
  side_a: string;
  side_b: string;
  status: 'live' | 'ended';
  format: DebateFormat;
  votes: { a: number; b: number };
  /** How many have taken part so far. */
  participants: number;
  /** The name of whoever has the turn; empty when nobody speaks. */
  current_speaker: string;
  speaker_side: DebateSide | null;
  turn_started_at: number;
  /** In seconds. */
  turn_duration: number;
  turn_type: TurnType;
  /** The names of those who wait for the floor, in order. */
  queue: string[];
}

/** Somebody who is in the room now. */
export interface DebateParticipant {
  /** Null for a spectator. */
  side: DebateSide | null;
  role: 'debater' | 'spectator';
  user_sub: string;
  user_name: string;
  user_picture: string | null;
}

export interface DebateMessage {
  id: number;
  user_sub: string;
  user_name: string;
  user_handle: string;
  text: string;
}

/** A debate's room. */
export interface FlashDebateSala {
  debate: FlashDebate;
  participants: DebateParticipant[];
  /** How many watch. Missing where the server lists them among the participants. */
  spectators?: number;
  questions: DebateMessage[];
  chat: DebateMessage[];
  my_vote: DebateSide | null;
}

/** What the two debaters' pages exchange to connect; the server only passes it on. */
export interface SinalDebate {
  /** Grows with each signal. */
  id: number;
  type: 'ready' | 'offer' | 'answer' | 'ice';
  /** JSON text of the object that was sent. */
  payload: string;
  /** Null for whoever is on the other side. */
  to: string | null;
  from: string;
}
