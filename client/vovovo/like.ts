import { showSignInHint } from '../shell/account/guest';
import { sendToggle } from '../shell/net/toggle';
import { showError } from '../shell/request';
import { state } from '../shell/state';
import { avisoRapido } from '../shell/toast';
import { mostrarVovovoMatch } from './match';
import type { VovovoCard, VovovoLikeResult } from './records';

export type Kind = 'curtida' | 'flechada';

let cdOcupado = false;

/**
 * Sends a like or an arrow, or takes it back, and marks it on the person's record, which all screens share. One at a time in the
 * whole section. Resolves with nothing where nothing was changed.
 */
export async function acaoPerfilVovovo(person: VovovoCard, kind: Kind): Promise<VovovoLikeResult | undefined> {
  if (!state.user) return void showSignInHint('vovovo');
  if (cdOcupado) return;
  cdOcupado = true;
  try {
    const reply = await send(person, kind);
    (kind === 'curtida' ? markLike : markArrow)(person, reply);
    return reply;
  } catch (error) {
    showError(error, 'Não foi possível completar essa ação agora.', 3000);
  } finally {
    cdOcupado = false;
  }
}

async function send({ sub, curtidaPorMim, flechadaPorMim }: VovovoCard, kind: Kind) {
  const before = kind === 'curtida' ? curtidaPorMim : flechadaPorMim;
  let reply: VovovoLikeResult = {};
  // Nothing is drawn before the answer: it says whether there is a match.
  await sendToggle<boolean, VovovoLikeResult>({
    path: '/api/vovovo/like',
    body: { toSub: sub, kind, on: !before },
    from: before,
    to: !before,
    draw() {},
    confirmed(answer) {
      reply = answer;
      return !before;
    },
  });
  return reply;
}

function markLike(person: VovovoCard, { jaFlechado, removida }: VovovoLikeResult) {
  if (jaFlechado) {
    person.flechadaPorMim = true;
    return avisoRapido(`🏹 Você já enviou uma flechada para ${person.name}!`);
  }
  person.curtidaPorMim = !removida;
  person.curtidas = Math.max(0, person.curtidas + (removida ? -1 : 1));
  avisoRapido(removida ? 'Curtida removida.' : `❤ Você curtiu ${person.name}!`);
}

function markArrow(person: VovovoCard, { match, desfeito }: VovovoLikeResult) {
  person.flechadaPorMim = !desfeito;
  person.matchComigo = !!match;
  const { sub, name, photo } = person;
  if (match) mostrarVovovoMatch({ author_sub: sub, author_name: name, author_picture: photo }, match);
  else avisoRapido(desfeito ? 'Flechada desfeita.' : `🏹 Flechada enviada para ${name}!`);
}
