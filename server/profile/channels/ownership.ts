import { and, eq } from 'drizzle-orm';
import { db } from '../../core/db';
import { isConnectedChannel, partnerChannels } from './schema';

/** Whether a member has proved that a Telegram channel is theirs, by publishing a code in it. */
export const isConfirmedChannel = (sub: string, chatId: number) =>
  !!db
    .select({ id: partnerChannels.id })
    .from(partnerChannels)
    .where(and(eq(partnerChannels.account_sub, sub), eq(partnerChannels.chat_id, chatId)))
    .get();

/** What a Telegram channel is connected as, by whichever member speaks for it. */
export const connectedChannel = (chatId: number) =>
  db
    .select()
    .from(partnerChannels)
    .where(and(eq(partnerChannels.chat_id, chatId), isConnectedChannel))
    .get();
