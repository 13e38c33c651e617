import type { TrConector } from '../../../client/profile/records';
import { settings } from '../../core/settings';
import type { OutsideChannel } from './schema';

/** Where Mastodon sends a member back to after its login. */
export const MASTODON_RETURN = `${settings.address}/api/transposicao/oauth/mastodon/retorno`;

/** The settings that the official login still needs. */
export const missingSettings = () =>
  Object.entries({ MASTODON_CLIENT_ID: settings.mastodonClientId, MASTODON_CLIENT_SECRET: settings.mastodonClientSecret })
    .filter(([, value]) => !value)
    .map(([name]) => name);

const PLANNED = ['Instagram', 'Facebook', 'YouTube', 'TikTok', 'LinkedIn'];

/** The networks that the channel knows, with their state for somebody who can publish on those in `ready`. */
export function connectorsFor(ready: Set<OutsideChannel['platform']>): TrConector[] {
  const stateOf = (platform: OutsideChannel['platform']) => (ready.has(platform) ? 'pronto' : 'sem_credencial');
  const missing = missingSettings();
  const mastodonHost = new URL(settings.mastodonServer).host;
  return [
    {
      tipo: 'telegram',
      nome: 'Telegram',
      direcao: ['entrada', 'saida'],
      capacidades: ['captar', 'publicar', 'importar_midia'],
      metodo: 'bot',
      estado: stateOf('telegram'),
      autorizacao: {
        token: {
          onde: 'O token é do seu bot. Quem cria e mostra é o @BotFather, dentro do Telegram.',
          placeholder: '123456789:AA…',
          passos: [
            'No Telegram, abra uma conversa com o @BotFather e envie /newbot.',
            'Escolha o nome e o @ do bot.',
            'Copie o token que ele mostra e cole aqui.',
          ],
          doc: 'https://core.telegram.org/bots/features#botfather',
        },
        redirectUri: '',
      },
    },
    {
      tipo: 'mastodon',
      nome: 'Mastodon',
      direcao: ['saida'],
      capacidades: ['publicar', 'distribuir'],
      metodo: mastodonHost,
      estado: stateOf('mastodon'),
      autorizacao: {
        oauth: { disponivel: !missing.length, faltando: missing, doc: 'https://docs.joinmastodon.org/client/token/#app' },
        token: {
          onde: `O token é da sua conta em ${mastodonHost}.`,
          placeholder: 'token de acesso',
          passos: [
            `Em ${mastodonHost}, abra Preferências e depois Desenvolvimento.`,
            'Crie uma aplicação com as permissões read:accounts, write:statuses e write:media.',
            'Abra a aplicação, copie o token de acesso e cole aqui.',
          ],
          doc: 'https://docs.joinmastodon.org/client/token/',
        },
        redirectUri: MASTODON_RETURN,
      },
    },
    {
      tipo: 'rss',
      nome: 'RSS / Atom',
      direcao: ['entrada'],
      capacidades: ['captar', 'sincronizar', 'atualizar', 'importar_midia'],
      metodo: 'feed público',
      estado: 'pronto',
    },
    ...PLANNED.map(
      (nome): TrConector => ({
        tipo: nome.toLowerCase(),
        nome,
        direcao: ['saida'],
        capacidades: [],
        metodo: 'API oficial',
        estado: 'planejado',
      }),
    ),
  ];
}
