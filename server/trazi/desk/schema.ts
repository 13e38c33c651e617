import { sql } from 'drizzle-orm';
import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { serialId } from '../../core/columns';

/** Something stands still, and the desk should look. Names nobody. */
export const deskAlerts = sqliteTable(
  'desk_alerts',
  {
    id: serialId(),
    /** What it is about, such as "ride:12". */
    subject: text().notNull(),
    level: text({ enum: ['critico', 'atencao'] }).notNull(),
    title: text().notNull(),
    detail: text().notNull(),
    /** When it began. */
    since: integer().notNull(),
    /** When the outside channel last got it, and how often. */
    notified_at: integer(),
    times_notified: integer().notNull().default(0),
    ended_at: integer(),
  },
  (t) => [
    uniqueIndex('desk_alerts_active').on(t.subject).where(sql`ended_at is null`),
    index('desk_alerts_notified').on(t.notified_at),
    index('desk_alerts_ended').on(t.ended_at),
  ],
);
