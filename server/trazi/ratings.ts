import { type SQLWrapper, sql } from 'drizzle-orm';
import { startOfBrazilianDay } from '../../common/dates';

/**
 * The average of the stars that somebody's passengers or customers gave, for a query on what they drove. Those of today count from
 * tomorrow on: else a driver would read who gave how many, and they know where that person lives.
 */
export const averageRating = ({ rating, rated_at }: Record<'rating' | 'rated_at', SQLWrapper>) =>
  sql<number | null>`avg(case when coalesce(${rated_at}, 0) < ${startOfBrazilianDay(Date.now())} then ${rating} end)`;
