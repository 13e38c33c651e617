import { settings } from '../../core/settings';
import { botApi } from '../../profile/telegram';

export interface Alert {
  level: string;
  title: string;
  detail: string;
  since: number;
}

interface Channel {
  name: string;
  send(alert: Alert): Promise<unknown>;
}

const TIMEOUT_S = 10;

const telegram: Channel = {
  name: 'Telegram',
  async send({ level, title, detail }) {
    const api = await botApi(settings.alertTelegramToken, TIMEOUT_S);
    await api.sendMessage(settings.alertTelegramChat, `${level === 'critico' ? '🔴' : '🟡'} ${title}\n${detail}`);
  },
};

const webhook: Channel = {
  name: 'Webhook',
  async send({ level, title, detail, since }) {
    const reply = await fetch(settings.alertWebhook, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ nivel: level, titulo: title, detalhe: detail, desde: since, text: `${title}\n${detail}` }),
      signal: AbortSignal.timeout(TIMEOUT_S * 1000),
    });
    if (!reply.ok) throw new Error(`respondeu ${reply.status}`);
  },
};

/** Where the operator wants alerts to go. */
export const alertChannels = [
  ...(settings.alertTelegramToken && settings.alertTelegramChat ? [telegram] : []),
  ...(settings.alertWebhook ? [webhook] : []),
];

/** Whether at least one channel took the alert. */
export async function sendAlert(alert: Alert) {
  const sent = await Promise.allSettled(alertChannels.map(({ send }) => send(alert)));
  for (const [index, result] of sent.entries()) {
    if (result.status === 'rejected')
      console.warn(`O alerta não saiu por ${alertChannels[index]?.name}:`, (result.reason as Error).message);
  }
  return sent.some(({ status }) => status === 'fulfilled');
}
