import { randomBytes } from 'node:crypto';
import { integer } from 'drizzle-orm/sqlite-core';

/** A numeric primary key. A deleted row's number is never reused, or an old link would lead to something new. */
export const serialId = () => integer().primaryKey({ autoIncrement: true });

/** Milliseconds since 1970, like every moment in the database; the time of the insert unless one is given. */
export const createdAt = () => integer().notNull().$defaultFn(Date.now);

export const bool = (initial = false) => integer({ mode: 'boolean' }).notNull().default(initial);

/** Opens something to whoever has the link: 24 characters that nobody guesses, of A–Z, a–z, 0–9, _ and -. */
export const randomToken = () => randomBytes(18).toString('base64url');
