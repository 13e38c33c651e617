import { sqliteTable } from 'drizzle-orm/sqlite-core';
import { accountRef } from '../accounts/schema';
import { bool } from '../core/columns';

/** Whether somebody appears online, once they have said so: their other devices have the app open, too. */
export const presenceChoices = sqliteTable('presence_choices', { account_sub: accountRef().primaryKey(), online: bool() });
