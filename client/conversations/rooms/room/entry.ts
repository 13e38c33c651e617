import { showSignInHint } from '../../../shell/account/guest';
import { $ } from '../../../shell/dom/query';
import { html, put } from '../../../shell/html';
import { state } from '../../../shell/state';
import { salaAviso } from '../../format';
import { iniciarChatSala, pausarChatSala } from '../chat';
import { definirSessaoSala, salaSessao } from '../chat/identity';
import type { GrupoDetalhe } from '../records';
import { part } from './view';

const card = part('grupo-entrada');

const nickname = (placeholder: string) => html`
  <form class="join"><div class="field"><input maxlength="20" placeholder="${placeholder}" aria-label="Apelido" autocomplete="off"></div>
  <button class="btn ${!!state.user && 'quiet'}">Entrar como visitante</button></form>`;

const forGuests = () => html`
  <h2>Entrar na sala</h2>
  <p class="meta">Escolha um apelido. Você conversa sem precisar expor seu perfil.</p>
  ${nickname('Seu apelido (ex.: Maré Alta)')}
  <button class="btn quiet" data-enter="conta">Entrar com minha conta Voralê</button>`;

const forMembers = () => html`
  <h2>Como você quer entrar?</h2>
  <p class="meta">Seu perfil tem nome, foto e pode ser visitado. O apelido mantém você anônimo nesta sala.</p>
  <button class="btn" data-enter="perfil">Entrar com meu perfil</button>
  <p class="or">ou</p>
  ${nickname('Apelido de visitante')}`;

let room = 0;
let detail: GrupoDetalhe;

/** Asks how the person wants to appear, where that is not known yet, and opens the chat. */
export function prepararEntradaSala(id: number, privada: boolean, data: GrupoDetalhe) {
  room = id;
  detail = data;
  const asks = !privada && !salaSessao(id);
  card.hidden = !asks;
  part('grupo-chat').hidden = asks;
  if (!asks) return iniciarChatSala(id, privada);
  pausarChatSala(); // nobody is seen here under a name that they have not chosen
  put(card, state.user ? forMembers() : forGuests());
}

function enter(chosen: Parameters<typeof definirSessaoSala>[1]) {
  definirSessaoSala(room, chosen);
  prepararEntradaSala(room, false, detail);
}

card.addEventListener('click', ({ target }) => {
  const choice = (target as Element).closest<HTMLElement>('[data-enter]')?.dataset.enter;
  if (choice === 'perfil') enter({ modo: 'perfil' });
  if (choice === 'conta') void showSignInHint();
});

card.addEventListener('submit', (event) => {
  event.preventDefault();
  const field = $<HTMLInputElement>('input', card);
  const letters = [...(field?.value.trim() ?? '')];
  if (letters.length < 2) {
    field?.focus();
    return salaAviso('Escolha um apelido com pelo menos 2 letras.');
  }
  enter({ modo: 'visitante', apelido: letters.slice(0, 20).join('') });
});

part('grupo-identidade').addEventListener('click', ({ target }) => {
  if ((target as Element).closest('button')) enter(null);
});
