import { sql } from 'drizzle-orm';
import { index, integer, primaryKey, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import type { DebateFormat, DebateSide, TurnType } from '../../../client/flash/records';
import { accountRef, optionalAccountRef } from '../../accounts/schema';
import { createdAt, serialId } from '../../core/columns';
import { countRows } from '../../core/triggers';

/** A question that two people argue about live, each for one side. */
export const debates = sqliteTable(
  'debates',
  {
    id: serialId(),
    /** Names it in addresses. */
    code: text().notNull().unique(),
    creator_sub: accountRef(),
    title: text().notNull(),
    description: text(),
    category: text(),
    side_a: text().notNull(),
    side_b: text().notNull(),
    format: text().$type<DebateFormat>().notNull().default('split'),
    status: text({ enum: ['live', 'ended'] })
      .notNull()
      .default('live'),
    created_at: createdAt(),

    /** The latest turn. It is over when its time is up or its speaker has gone. */
    speaker_sub: optionalAccountRef(),
    turn_started_at: integer().notNull().default(0),
    turn_duration: integer().notNull().default(0),
    turn_type: text().$type<TurnType>().notNull().default('speech'),

    side_a_count: integer().notNull().default(0),
    side_b_count: integer().notNull().default(0),
    participant_count: integer().notNull().default(0),
  },
  (t) => [
    index('debates_status').on(t.status),
    index('debates_creator').on(t.creator_sub),
    index('debates_speaker').on(t.speaker_sub).where(sql`speaker_sub is not null`),
  ],
);

export type Debate = typeof debates.$inferSelect;

/** The debate that a row belongs to: the row is deleted with it. */
const debateRef = () =>
  integer()
    .notNull()
    .references(() => debates.id, { onDelete: 'cascade' });

/** Everybody who has taken part. Those with a side are its debaters; whether somebody is there now, `presence.ts` knows. */
export const debateParticipants = sqliteTable(
  'debate_participants',
  {
    /** A new one with each joining, so that a page of before is told apart. */
    id: serialId(),
    debate_id: debateRef(),
    account_sub: accountRef(),
    side: text().$type<DebateSide>(),
    /** Since when they wait for the floor. */
    asked_at: integer(),
  },
  (t) => [
    uniqueIndex('debate_participants_pair').on(t.debate_id, t.account_sub),
    uniqueIndex('debate_participants_side').on(t.debate_id, t.side),
    index('debate_participants_queue').on(t.debate_id, t.asked_at).where(sql`asked_at is not null`),
    index('debate_participants_account').on(t.account_sub),
  ],
);

export const participantCounter = countRows(debates.participant_count, debateParticipants.debate_id);

export const debateVotes = sqliteTable(
  'debate_votes',
  {
    debate_id: debateRef(),
    account_sub: accountRef(),
    side: text().$type<DebateSide>().notNull(),
    // The debate again, in the column of the side that got the vote: each is counted by itself.
    for_a: integer().generatedAlwaysAs(sql`case side when 'A' then debate_id end`),
    for_b: integer().generatedAlwaysAs(sql`case side when 'B' then debate_id end`),
  },
  (t) => [primaryKey({ columns: [t.debate_id, t.account_sub] }), index('debate_votes_account').on(t.account_sub)],
);

export const sideACounter = countRows(debates.side_a_count, debateVotes.for_a);
export const sideBCounter = countRows(debates.side_b_count, debateVotes.for_b);

/** What people write in a debate: to everybody, or as a question to the debaters. */
export const debateMessages = sqliteTable(
  'debate_messages',
  {
    id: serialId(),
    debate_id: debateRef(),
    author_sub: accountRef(),
    kind: text({ enum: ['chat', 'question'] }).notNull(),
    text: text().notNull(),
    created_at: createdAt(),
  },
  (t) => [index('debate_messages_debate').on(t.debate_id, t.kind), index('debate_messages_author').on(t.author_sub)],
);

export const debateReports = sqliteTable(
  'debate_reports',
  {
    id: serialId(),
    debate_id: debateRef(),
    reporter_sub: optionalAccountRef(),
    reason: text().notNull(),
    created_at: createdAt(),
    resolved_at: integer(),
  },
  (t) => [uniqueIndex('debate_reports_reporter').on(t.debate_id, t.reporter_sub), index('debate_reports_account').on(t.reporter_sub)],
);
