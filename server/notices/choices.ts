import { Hono } from 'hono';
import type { AvisosReply, GrupoAviso } from '../../client/conversations/records';
import type { DadosPush } from '../../client/shell/records';
import { requireUser } from '../accounts/accounts';
import { fields, list, Refusal, text, whole } from '../core/fields';
import { Collection } from '../core/store';
import { sendPush } from './push';

/** What people can be told about, in the order in which they choose. */
const groups: GrupoAviso[] = [
  { id: 'papo', rotulo: 'Mensagens', descricao: 'Quem escreve para você no Devu Vave' },
  { id: 'chamadas', rotulo: 'Ligações', descricao: 'Chamadas de voz, atendidas ou não' },
  { id: 'comentarios', rotulo: 'Comentários e respostas', descricao: 'O que respondem a você' },
  { id: 'curtidas', rotulo: 'Curtidas', descricao: 'Em posts e comentários seus' },
  { id: 'seguidores', rotulo: 'Seguidores', descricao: 'Quem começa a seguir você' },
  { id: 'mencoes', rotulo: 'Menções', descricao: 'Quando citam seu @' },
  { id: 'compartilhamentos', rotulo: 'Compartilhamentos', descricao: 'Quem leva seus posts adiante' },
  { id: 'grupos', rotulo: 'Grupos', descricao: 'Convites, pedidos e entradas' },
  { id: 'eventos', rotulo: 'Eventos e encontros', descricao: 'Quem vai e o que muda' },
  { id: 'feira', rotulo: 'Feira', descricao: 'Novidades dos anúncios' },
  { id: 'pedidos', rotulo: 'Corridas e pedidos', descricao: 'Do aceite até a chegada' },
  { id: 'vezoruvaveru', rotulo: 'Vezoruvaveru', descricao: 'Propostas e trabalhos de criadores' },
];

/** What somebody wants to hear of, and when. Whoever has none hears of everything. */
interface Choices {
  /** The account. */
  id: string;
  off: string[];
  /** Minutes after midnight; null without quiet hours. */
  quiet_from: number | null;
  quiet_to: number | null;
}

const choices = new Collection<Choices>('notice-choices');

const choicesOf = (sub: string): Readonly<Choices> => choices.get(sub) ?? { id: sub, off: [], quiet_from: null, quiet_to: null };

/** Brings something to the person's devices, unless they want none of its kind, or quiet at this hour. */
export function announce(to: string, group: string, push: DadosPush) {
  const mine = choicesOf(to);
  if (!mine.off.includes(group) && !isQuiet(mine)) void sendPush(to, push);
}

const clock = new Intl.DateTimeFormat('pt-BR', { timeZone: 'America/Sao_Paulo', hour: 'numeric', minute: 'numeric', hourCycle: 'h23' });

function isQuiet({ quiet_from: from, quiet_to: to }: Readonly<Choices>) {
  if (from === null || to === null) return false;
  const [hour = 0, minute = 0] = clock.format().split(':').map(Number);
  const now = hour * 60 + minute;
  return from < to ? from <= now && now < to : from <= now || now < to; // the second goes on after midnight
}

/** A time of day; null for none, and undefined where nothing was said about it. */
const time = (value: unknown) => (value === undefined ? undefined : whole(0, 1439, 'O horário')(value));

export const noticeChoiceRoutes = new Hono()
  .get('/api/avisos', (c) => {
    const { off, quiet_from, quiet_to } = choicesOf(requireUser(c).id);
    return c.json({ ok: true, grupos: groups, desligados: off, silencio_inicio: quiet_from, silencio_fim: quiet_to } satisfies AvisosReply);
  })

  .post('/api/avisos', async (c) => {
    const me = requireUser(c);
    const sent = await fields(c, { desligados: list(text(40), 50), silencio_inicio: time, silencio_fim: time });
    const mine = choicesOf(me.id);
    const { silencio_inicio: quiet_from = mine.quiet_from, silencio_fim: quiet_to = mine.quiet_to } = sent;
    if ((quiet_from === null) !== (quiet_to === null)) throw new Refusal(400, 'Diga quando o silêncio começa e quando termina.');
    if (quiet_from !== null && quiet_from === quiet_to) throw new Refusal(400, 'O silêncio precisa terminar em outro horário.');
    const off = groups.map(({ id }) => id).filter((id) => sent.desligados.includes(id));
    choices.remove(me.id);
    choices.add({ id: me.id, off, quiet_from, quiet_to });
    return c.json({ ok: true, silencio_inicio: quiet_from, silencio_fim: quiet_to });
  });
