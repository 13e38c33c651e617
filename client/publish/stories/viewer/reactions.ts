import { ARROW, HEART } from '../../../../common/stories';
import { showSignInHint } from '../../../shell/account/guest';
import { garantirScript } from '../../../shell/boot/modules';
import { must } from '../../../shell/dom/query';
import { fmtCount } from '../../../shell/format';
import { sendToggle } from '../../../shell/net/toggle';
import { get, showError } from '../../../shell/request';
import { state } from '../../../shell/state';
import { avisoRapido } from '../../../shell/toast';
import type { Interactions, Story } from '../../records';
import { type CurrentStory, currentStory, el } from './dialog';

/** The reply to a reaction on a story (`Interactions`) or on a permanent dating photo. */
interface ReactionReply extends Partial<Interactions> {
  /** The like was removed. */
  removida?: boolean;
  /** The like did not count, because an arrow was sent before. */
  jaFlechado?: boolean;
  /** The arrow was removed. */
  desfeito?: boolean;
  matched?: boolean;
  match?: { name: string; picture: string | null };
}

/** Whether the user has given one reaction; for the heart also how many have. */
interface ReactionState {
  on: boolean;
  hearts?: number;
}

const heart = el('btn-curtir-story');
const arrow = el('btn-atirar-flecha');

/** Shows the reaction buttons of the story that has just come on screen, or the statistics of the user's own. */
export async function drawReactions({ group, item }: CurrentStory) {
  heart.hidden = arrow.hidden = !item.isVovovo || group.isMe;
  el('sv-stats').hidden = !group.isMe || item.synthetic;
  drawButtons(item);
  drawStats({ views: 0, counts: {} });
  if (!state.user || item.synthetic) return;
  const before = item.mine;
  const reply = await get<Interactions>(`/api/stories/${item.id}/interactions`).catch(() => null);
  if (!reply || item.mine !== before) return; // a tap made meanwhile is newer than this reply
  Object.assign(item, { mine: reply.mine, hearts: reply.counts[HEART] ?? 0 });
  drawButtons(item);
  if (currentStory()?.item === item) drawStats(reply);
}

function drawStats({ views, counts }: Omit<Interactions, 'mine'>) {
  const stats = { views, hearts: counts[HEART], arrows: counts[ARROW] };
  for (const [name, count] of Object.entries(stats)) el(`sv-stat-${name}`).textContent = fmtCount(count ?? 0);
}

function drawButtons(item: Story) {
  if (currentStory()?.item !== item) return;
  const { mine = [], hearts } = item;
  heart.ariaPressed = String(mine.includes(HEART));
  must('b', heart).textContent = hearts === undefined ? '' : fmtCount(hearts);
  arrow.ariaPressed = String(mine.includes(ARROW));
  arrow.textContent = mine.includes(ARROW) ? '💘 Flechada' : '🏹 Flecha';
}

/** Toggles one reaction at once. Resolves with the server's reply, or with nothing after a failure, which it reports. */
async function toggleReaction(
  { group, item }: CurrentStory,
  emoji: string,
  failure: string,
  confirmed: (reply: ReactionReply) => ReactionState,
) {
  const on = !!item.mine?.includes(emoji);
  const hearts = item.hearts ?? 0;
  const request = item.vovovoPhotoId
    ? { path: '/api/vovovo/like', body: { toSub: group.author_sub, kind: emoji === HEART ? 'curtida' : 'flechada' } }
    : { path: `/api/stories/${item.id}/react`, body: { emoji } };
  let received: ReactionReply | undefined;
  try {
    await sendToggle<ReactionState, ReactionReply>({
      ...request,
      from: { on, hearts },
      to: { on: !on, hearts: hearts + (on ? -1 : 1) },
      draw(reaction) {
        item.mine = [...(item.mine ?? []).filter((other) => other !== emoji), ...(reaction.on ? [emoji] : [])];
        if (emoji === HEART) item.hearts = reaction.hearts;
        drawButtons(item);
      },
      confirmed(reply) {
        received = reply;
        return confirmed(reply);
      },
    });
  } catch (error) {
    showError(error, failure);
  }
  return received;
}

async function toggleHeart(story: CurrentStory) {
  const isDatingPhoto = !!story.item.vovovoPhotoId;
  const stateOf = ({ removida, jaFlechado, mine, counts }: ReactionReply) => {
    const on = isDatingPhoto ? !removida && !jaFlechado : !!mine?.includes(HEART);
    return { on, hearts: isDatingPhoto ? Number(on) : (counts?.[HEART] ?? 0) };
  };
  const reply = await toggleReaction(story, HEART, 'Não foi possível curtir agora.', stateOf);
  if (!reply) return;
  if (reply.jaFlechado) avisoRapido(`🏹 Você já enviou uma flechada para ${story.group.author_name}!`);
  else if (!stateOf(reply).on) avisoRapido('Curtida desfeita.');
  else avisoRapido(isDatingPhoto ? '❤️ Perfil curtido no Vovovo!' : '❤️ Foto curtida! Aparece no Vovovo de quem você curtiu.');
}

async function toggleArrow(story: CurrentStory) {
  const reply = await toggleReaction(story, ARROW, 'Não foi possível flechar agora.', ({ desfeito }) => ({ on: !desfeito }));
  if (!reply) return;
  if (!reply.match && !reply.matched)
    return avisoRapido(reply.desfeito ? 'Flechada cancelada.' : '🏹 Flechada enviada! Se houver match, vocês poderão conversar.');
  await garantirScript('vovovo');
  window.mostrarVovovoMatch?.(story.group, reply.match);
}

for (const [button, toggle] of [[heart, toggleHeart] as const, [arrow, toggleArrow] as const]) {
  button.addEventListener('click', () => {
    const story = currentStory();
    if (story) (state.user ? toggle(story) : showSignInHint()).catch(showError);
  });
}
