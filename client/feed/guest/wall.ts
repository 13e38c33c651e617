import { linkEntrar, rotaAtualParaRetorno } from '../../shell/account/return';
import { providerMark } from '../../shell/account/signin/providers';
import { $, must } from '../../shell/dom/query';
import { element, html } from '../../shell/html';
import { state } from '../../shell/state';
import { removeCard } from '../card/focus';
import '../../shell/styles/invitation.css';
import './wall.css';

/** Ends the feed with an invitation to join. */
export function showWall(feed: HTMLElement, readOn: () => unknown) {
  if (state.user || $('#guest-feed-wall', feed)) return;
  const route = rotaAtualParaRetorno();
  const wall = element(html`
    <section class="invitation" id="guest-feed-wall" aria-labelledby="guest-wall-title">
      <span class="sign" aria-hidden="true">🚀</span>
      <h2 id="guest-wall-title">Gostou do que está rolando na sua cidade?</h2>
      <p>Crie sua conta grátis em 1 clique com o Google para continuar navegando sem limites, curtir, comentar, assistir todos os Flashes e conversar no Devu Vave.</p>
      <a class="btn quiet" href="${linkEntrar(route, '/auth/google/start')}">${providerMark('google')}Entrar com Google em 1 clique</a>
      <a class="btn" href="${linkEntrar(route, '/cadastro')}">Criar conta grátis</a>
      <button class="link">Ver mais um pouco</button>
    </section>`);
  must('button', wall).addEventListener('click', () => {
    removeCard(wall); // the keyboard goes on from the last post
    return readOn();
  });
  feed.append(wall);
}
