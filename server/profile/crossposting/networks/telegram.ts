import type { Api } from 'grammy';
import sharp from 'sharp';
import { mediaPath } from '../../../media/media';
import { botApi } from '../../telegram';
import { connectionFailure, type Network, NetworkFailure } from './network';

const TEXT_LIMIT = 4096;
const CAPTION_LIMIT = 1024;
const ANSWER_TIMEOUT_S = 20;
/** A large video takes its time. */
const PUBLISH_TIMEOUT_S = 120;

export const telegram: Network = {
  measure: (text) => text.length,
  limits: (_channel, hasFile) => [hasFile ? CAPTION_LIMIT : TEXT_LIMIT, TEXT_LIMIT],
  maxMegabytes: { image: 10, video: 50 },

  async identify(token) {
    const me = await call(token, (api) => api.getMe());
    return { external_id: String(me.id), username: me.username, name: me.first_name };
  },

  async publish({ external_id }, token, { text, file, replyTo }) {
    const { InputFile } = await import('grammy');
    const after = replyTo ? { reply_parameters: { message_id: Number(replyTo), allow_sending_without_reply: true } } : {};
    const path = file && mediaPath(file.key);
    // It takes photos as JPEG, and plays only MP4.
    const photo = file?.mime === 'image/webp' ? await sharp(path).flatten({ background: '#fff' }).jpeg({ quality: 88 }).toBuffer() : path;
    const send = (api: Api): Promise<{ message_id: number }> => {
      if (!path || !photo) return api.sendMessage(external_id, text, after);
      const caption = { caption: text, ...after };
      if (file.mime.startsWith('image/')) return api.sendPhoto(external_id, new InputFile(photo, 'foto.jpg'), caption);
      if (file.mime === 'video/mp4')
        return api.sendVideo(external_id, new InputFile(path, 'video.mp4'), { ...caption, supports_streaming: true });
      return api.sendDocument(external_id, new InputFile(path, 'video.webm'), caption);
    };
    return String((await call(token, send, PUBLISH_TIMEOUT_S)).message_id);
  },
};

/** Calls the Bot API; a refusal becomes a sentence for the member. */
export async function call<T>(token: string, method: (api: Api) => Promise<T>, timeoutSeconds = ANSWER_TIMEOUT_S): Promise<T> {
  const { GrammyError } = await import('grammy');
  const api = await botApi(token, timeoutSeconds);
  return method(api).catch((error) => {
    if (!(error instanceof GrammyError)) throw connectionFailure('Telegram', error);
    const { error_code: code, description, parameters } = error;
    if (code === 401 || code === 404) throw new NetworkFailure('O Telegram recusou o token do bot. Confira com o @BotFather.', 'revoked');
    if (code === 429) throw new NetworkFailure(`O Telegram pediu para esperar ${parameters.retry_after ?? 60} segundos. Reenvie depois.`);
    if (code >= 500) throw new NetworkFailure('O Telegram não confirmou se recebeu.', 'uncertain');
    if (code === 403 || /chat not found|not enough rights|need administrator|CHAT_WRITE_FORBIDDEN/i.test(description))
      throw new NetworkFailure(
        'O bot não pode publicar neste canal. Confira se ele é administrador, com permissão de publicar.',
        'revoked',
      );
    throw new NetworkFailure(`O Telegram recusou: ${description}`);
  });
}
