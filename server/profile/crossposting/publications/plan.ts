import { Hono } from 'hono';
import type { Estrategia, TrPlano } from '../../../../client/profile/records';
import { member, requireUser } from '../../../accounts/access';
import { flag, oneOf, readBody, text } from '../../../core/validate';
import { getMedia } from '../../../media/media';
import type { Media } from '../../../media/schema';
import { networks } from '../networks';
import type { OutsideChannel } from '../schema';
import { chosenTargets, FEED_LIMIT, FEED_NAME, postsFor, targetsOf } from './targets';

export const strategy = oneOf(['encurtar', 'sequencia', 'manter'], 'O que fazer com um texto longo').default('encurtar');

/** Why a file cannot go to a channel; empty when it can. */
export function fileProblem({ platform }: OutsideChannel, file: Media | undefined) {
  const kind = file?.mime.startsWith('video/') ? 'video' : 'image';
  const most = networks[platform].maxMegabytes[kind];
  if (!file || file.size <= most * 1024 * 1024) return '';
  return `${kind === 'video' ? 'O vídeo' : 'A foto'} passa de ${most} MB, o limite desta rede.`;
}

function planFor(
  channel: OutsideChannel | null,
  body: string,
  chosen: Estrategia,
  file: Media | undefined,
  hasFile: boolean,
): TrPlano['destinos'][number] {
  if (!channel) return { nome: FEED_NAME, peso: body.length, limite: FEED_LIMIT, bloqueios: [], avisos: [], texto: body };
  const { measure, limits } = networks[channel.platform];
  const parts = postsFor(channel, body, chosen, hasFile);
  const problems = [fileProblem(channel, file), parts.length ? '' : 'O texto passa do limite desta rede e não sai lá.'];
  return {
    nome: channel.name,
    peso: measure(body),
    limite: limits(channel, hasFile)[0],
    bloqueios: problems.filter(Boolean).map((mensagem) => ({ mensagem })),
    avisos: chosen === 'encurtar' && parts[0] !== body ? ['O texto passa do limite e sai encurtado.'] : [],
    partes: parts.length > 1 ? parts : undefined,
    texto: parts[0] ?? body,
  };
}

export const planRoutes = new Hono().post('/api/transposicao/planejar', member, async (c) => {
  const sent = await readBody(c, {
    texto: text(FEED_LIMIT),
    destinos: chosenTargets,
    estrategia: strategy,
    imageKey: text(200, 'O arquivo'),
    temArquivo: flag,
  });
  const me = requireUser(c);
  const found = getMedia(sent.imageKey);
  const file = found?.owner_sub === me.id ? found : undefined;
  const destinos = targetsOf(me, sent.destinos).map((channel) =>
    planFor(channel, sent.texto, sent.estrategia, file, !!file || sent.temArquivo),
  );
  const bloqueados = destinos.reduce((sum, { bloqueios }) => sum + bloqueios.length, 0);
  return c.json<{ plano: TrPlano }>({ plano: { estrategia: sent.estrategia, destinos, resumo: { bloqueados } } });
});
