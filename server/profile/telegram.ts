import type { Api } from 'grammy';
import { Refusal } from '../core/errors';
import { settings } from '../core/settings';

/** As much as the Bot API hands out of a file. */
const MAX_FILE_BYTES = 20 * 1024 * 1024;

/** The Bot API in the name of one bot. */
export async function botApi(token: string, timeoutSeconds = 30): Promise<Api> {
  const { Api } = await import('grammy');
  return new Api(token, { apiRoot: settings.telegramApi, timeoutSeconds });
}

let serverBot: { id: number; username: string } | undefined;

/** The server's own bot; undefined without a token, and while Telegram cannot be reached. */
export async function getServerBot() {
  if (!serverBot && settings.telegramToken) {
    const me = await botApi(settings.telegramToken, 5)
      .then((api) => api.getMe())
      .catch(() => undefined); // asked again the next time
    serverBot = me && { id: me.id, username: me.username };
  }
  return serverBot;
}

/** A file that the server's bot was sent; undefined for one that Telegram does not hand out. */
export async function downloadTelegramFile(fileId: string) {
  const { GrammyError } = await import('grammy');
  const api = await botApi(settings.telegramToken);
  const file = await api.getFile(fileId).catch((error) => {
    if (error instanceof GrammyError && error.error_code === 400) return undefined; // "file is too big"
    throw unreachable();
  });
  if (!file?.file_path || (file.file_size ?? 0) > MAX_FILE_BYTES) return undefined;
  const address = `${settings.telegramApi}/file/bot${settings.telegramToken}/${file.file_path}`;
  const reply = await fetch(address, { signal: AbortSignal.timeout(60_000) }).catch(() => undefined);
  if (!reply?.ok) throw unreachable();
  return new Uint8Array(await reply.arrayBuffer());
}

const unreachable = () => new Refusal(422, 'Não deu para buscar a foto ou o vídeo no Telegram. Tente de novo daqui a pouco.');

/** The "@handle" in what somebody typed: with or without the "@", or the channel's public link. */
export const channelHandle = (typed: string) =>
  /^(?:@|(?:https?:\/\/)?(?:t|telegram)\.me\/(?:s\/)?)?([a-z]\w{3,31})(?:[/?].*)?$/i.exec(typed)?.[1]?.toLowerCase();
