import { ARROW, HEART } from '../../../common/stories';
import { showSignInHint } from '../../shell/account/guest';
import { garantirScript } from '../../shell/boot/modules';
import { $ } from '../../shell/dom/query';
import { fmtCount } from '../../shell/format';
import { html, put } from '../../shell/html';
import { api } from '../../shell/request';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import type { Interactions, Story } from '../records';
import { waitUnder } from './clock';
import { currentStory, part, type Shown } from './frame';

const heart = part('btn-curtir-story');
const arrow = part('btn-atirar-flecha');

/** Shows what may be sent to the person on screen, and what was. */
function paint(item: Story) {
  if (currentStory()?.item !== item) return; // people have gone on
  const { mine = [], hearts } = item;
  heart.ariaPressed = String(mine.includes(HEART));
  ($('span', heart) as HTMLElement).textContent = hearts === undefined ? '' : fmtCount(hearts);
  arrow.ariaPressed = String(mine.includes(ARROW));
  put(arrow, mine.includes(ARROW) ? html`💘 Flechada` : html`🏹 Flecha`);
}

/** The same for a story that has just come on screen. One's own tells who came. */
export async function drawReactions({ group, item }: Shown) {
  const stats = part('sv-stats');
  heart.hidden = arrow.hidden = !item.isVovovo || group.isMe;
  stats.hidden = !group.isMe || item.synthetic;
  paint(item);
  if (!state.user || item.synthetic) return;
  const reply = await api<Interactions>(`/api/stories/${item.id}/interactions`).catch(() => null);
  if (!reply?.counts) return;
  const { views, counts, mine } = reply;
  const [hearts = 0, arrows = 0] = [counts[HEART], counts[ARROW]];
  Object.assign(item, { mine, hearts });
  paint(item);
  if (currentStory()?.item !== item) return;
  for (const [name, count] of Object.entries({ views, hearts, arrows })) part(`sv-stat-${name}`).textContent = fmtCount(count);
}

interface Reply extends Partial<Interactions> {
  error?: string;
  /** The like was taken back; it did not count, because an arrow says more already. */
  removida?: boolean;
  jaFlechado?: boolean;
  /** The arrow was taken back; the other person had sent one, too. */
  desfeito?: boolean;
  matched?: boolean;
  match?: { name: string; picture: string | null };
}

/** Notes on an item whether the person has given it a sign. */
function mark(item: Story, sign: string, on: boolean, hearts = item.hearts) {
  const others = (item.mine ?? []).filter((one) => one !== sign);
  Object.assign(item, { mine: on ? [...others, sign] : others, hearts });
  paint(item);
}

const send = ({ group, item }: Shown, sign: string) => {
  const [path, body] = item.vovovoPhotoId
    ? ['/api/vovovo/like', { toSub: group.author_sub, kind: sign === HEART ? 'curtida' : 'flechada' }]
    : [`/api/stories/${item.id}/react`, { emoji: sign }];
  return api<Reply>(path, { method: 'POST', body: JSON.stringify(body), key: crypto.randomUUID() });
};

/** Signs that are on their way: another tap on the same one waits for what it did. */
const underWay = new Set<string>();

/** Gives what is on screen a sign, or takes it back. That shows at once; a refusal undoes this sign alone. */
async function react(sign: string, failure: string, settle: (reply: Reply, shown: Shown) => unknown) {
  const shown = currentStory();
  const name = `${shown?.item.id} ${sign}`;
  if (!shown || underWay.has(name)) return;
  if (!state.user) return invite();
  const { item } = shown;
  const { hearts = 0 } = item;
  const on = !item.mine?.includes(sign);
  const undo = () => mark(item, sign, !on, sign === HEART ? hearts : item.hearts);
  mark(item, sign, on, sign === HEART ? hearts + (on ? 1 : -1) : item.hearts);
  underWay.add(name);
  try {
    const reply = await send(shown, sign);
    if (!reply.unauthorized && !reply.error) return await settle(reply, shown);
    undo();
    if (reply.error) avisoRapido(reply.error);
    else await invite();
  } catch {
    undo();
    avisoRapido(failure);
  } finally {
    underWay.delete(name);
  }
}

async function invite() {
  await showSignInHint();
  waitUnder();
}

function settleHeart({ removida, jaFlechado, mine, counts }: Reply, { group, item }: Shown) {
  const lasting = item.vovovoPhotoId !== undefined;
  const liked = lasting ? !removida && !jaFlechado : !!mine?.includes(HEART);
  mark(item, HEART, liked, lasting ? Number(liked) : (counts?.[HEART] ?? 0));
  if (jaFlechado) avisoRapido(`🏹 Você já enviou uma flechada para ${group.author_name}!`);
  else if (!liked) avisoRapido('Curtida desfeita.');
  else avisoRapido(lasting ? '❤️ Perfil curtido no Vovovo!' : '❤️ Foto curtida! Aparece no Vovovo de quem você curtiu.');
}

async function settleArrow({ desfeito, match, matched }: Reply, { group, item }: Shown) {
  mark(item, ARROW, !desfeito);
  if (match || matched) {
    await garantirScript('vovovo');
    window.mostrarVovovoMatch?.(group, match);
    waitUnder();
  } else avisoRapido(desfeito ? 'Flechada cancelada.' : '🏹 Flechada enviada! Se houver match, vocês poderão conversar.');
}

heart.addEventListener('click', () => react(HEART, 'Não foi possível curtir agora.', settleHeart));
arrow.addEventListener('click', () => react(ARROW, 'Não foi possível flechar agora.', settleArrow));
