import { showSignInHint } from '../../../shell/account/guest';
import { html, put } from '../../../shell/html';
import { api, showError } from '../../../shell/request';
import { state } from '../../../shell/state';
import { avisoRapido } from '../../../shell/toast';
import type { Encontro, Resposta } from '../records';
import { grupos } from '../state';
import { part } from './view';

const ANSWERS: [Resposta, string][] = [
  ['vou', 'Vou ✅'],
  ['talvez', 'Talvez 🤔'],
  ['nao', 'Não ❌'],
];

const list = part('eventos-list');

let asked = 0;

/** Shows where the people of the group meet. */
export async function loadEventos() {
  const id = grupos.current?.group.id;
  if (!id) return;
  const mine = ++asked;
  const reply = await api<{ events?: Encontro[] }>(`/api/groups/${id}/events`).catch(() => null);
  if (mine !== asked) return;
  const events = reply?.events ?? [];
  put(list, events.length ? html`${events.map(meetupCard)}` : html`<p class="meta">Nenhum encontro marcado ainda. Proponha um!</p>`);
}

const when = (time: number) =>
  new Date(time).toLocaleString('pt-BR', { day: '2-digit', month: 'short', hour: '2-digit', minute: '2-digit' });

const meetupCard = ({ id, title, starts_at, place, going, my_answer, creator_name }: Encontro) => html`
  <article class="card" data-meetup="${id}" aria-label="${title}">
    <h3><bdi>${title}</bdi></h3>
    <p class="meta">📅 ${when(starts_at)}${place && html` · 📍 <bdi>${place}</bdi>`} · por <bdi>${creator_name}</bdi></p>
    <p class="answers">${ANSWERS.map(([answer, label]) => html`<button class="chip" value="${answer}" aria-pressed="${answer === my_answer}">${label}</button>`)}<span class="meta">${going} vão</span></p>
  </article>`;

list.addEventListener('click', async ({ target }) => {
  const button = (target as Element).closest('button');
  const meetup = button?.closest<HTMLElement>('[data-meetup]')?.dataset.meetup;
  if (!button || !meetup) return;
  if (!state.user) return showSignInHint();
  const body = JSON.stringify({ answer: button.value });
  await api(`/api/groups/events/${meetup}/rsvp`, { method: 'POST', body, key: crypto.randomUUID() }).catch(() => {}); // the list tells what holds
  await loadEventos();
});

const field = (name: string) => part<HTMLInputElement>(`evento-${name}`);

part('evento-form').addEventListener('submit', async (event) => {
  event.preventDefault();
  const id = grupos.current?.group.id;
  if (!state.user) return showSignInHint();
  if (!id) return;
  const [title, place, startsAt] = [field('title').value.trim(), field('place').value.trim(), new Date(field('date').value).getTime()];
  if (title.length < 3) return avisoRapido('De um titulo ao encontro.');
  if (!(startsAt > Date.now())) return avisoRapido('Escolha uma data futura.');
  const publish = part<HTMLButtonElement>('evento-publish');
  publish.disabled = true;
  try {
    const reply = await api(`/api/groups/${id}/events`, { method: 'POST', body: JSON.stringify({ title, place, startsAt }) });
    if (reply.unauthorized) return showSignInHint();
    part<HTMLFormElement>('evento-form').reset();
    await loadEventos();
  } catch (error) {
    showError(error);
  } finally {
    publish.disabled = false;
  }
});
