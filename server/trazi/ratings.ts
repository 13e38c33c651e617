import { sql } from 'drizzle-orm';
import { countedRatings, type Ratings } from '../accounts/ratings';
import { db } from '../core/db';

/** How passengers or customers found somebody's work; 0 until one has said so. */
export const averageRating = (ratings: Ratings, sub: string) =>
  db.get<{ average: number | null }>(sql`select avg(rating) as average from ${countedRatings(ratings, sql`= ${sub}`)}`)?.average ?? 0;
