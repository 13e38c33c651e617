import { $ } from '../../shell/dom/query';
import { html, type Markup, put } from '../../shell/html';
import { icon } from '../../shell/ui/icon';
import { aviso } from './aviso';
import type { ParticipanteVoz } from './records';
import { acaoSala, entrarSala, mine, onRoom, sairSala, salaAtual } from './room';
import './room.css';
import type { SinalSala } from './signals';

/** A button of the room, and the step that it takes. */
interface Passo {
  texto: string;
  acao: SinalSala['acao'];
  extra?: Partial<SinalSala>;
  pressed?: boolean;
  icone?: string;
}

/** The group whose page is open: its room is the one to enter. */
let grupoAlvo = 0;

onRoom(() => renderSala());

/** Draws the voice room on a group's page: the one that the person is in, else the way into this group's. */
export function renderSala(grupo?: number) {
  grupoAlvo = Number(grupo) || grupoAlvo;
  const [status, actions, list, queue] = ['status', 'actions', 'lista', 'fila'].map((name) => $(`#voz-live-${name}`));
  if (!status || !actions || !list || !queue) return;
  drawStrip();
  const room = salaAtual();
  if (!room) {
    status.textContent = 'Você ainda não entrou.';
    put(actions, html`<button class="btn">${icon('headphones')}Entrar na sala de voz</button>`);
    $('button', actions)?.addEventListener('click', () =>
      grupoAlvo ? entrarSala(grupoAlvo) : aviso('Abra a página de um grupo para entrar na live.'),
    );
    list.textContent = 'Entre na sala para ouvir e pedir a vez.';
    queue.hidden = true;
    queue.replaceChildren();
    return;
  }
  const { participantes, limite } = room;
  const speaking = participantes.filter(({ falando }) => falando).length;
  $('#voz-limite')?.replaceChildren(String(limite));
  status.textContent = `${participantes.length} na sala · ${speaking} de ${limite} falando`;
  drawActions(actions);
  drawQueue(queue);
  drawPeople(list);
}

/** Draws a place anew. Whoever is at one of its controls by keyboard stays there. */
function redraw(place: HTMLElement, markup: Markup) {
  const controls = () => [...place.querySelectorAll<HTMLElement>('button, select')];
  const at = controls().indexOf(document.activeElement as HTMLElement);
  put(place, markup);
  controls()[at]?.focus();
}

/** Who waits for the floor, in the order in which they get it. */
const waiting = () => (salaAtual()?.participantes ?? []).filter(({ pediu }) => pediu).sort((a, b) => (a.pediuEm ?? 0) - (b.pediuEm ?? 0));

const self = () => {
  const room = salaAtual();
  return room && mine(room);
};

const moderates = () => ['admin', 'moderador'].includes(self()?.papel ?? '');

/** What somebody does about their own voice; the strip has shorter words. */
function ownStep(short: boolean): Passo {
  const me = self();
  if (me?.falando)
    return { texto: short ? 'Parar' : 'Parar de falar', acao: 'falar', extra: { ativo: false }, pressed: true, icone: 'mic' };
  if (moderates())
    return { texto: short ? 'Abrir voz' : 'Abrir minha voz', acao: 'liberar', extra: { alvo: me?.sub, permitir: true }, icone: 'mic-off' };
  if (!me?.pediu) return { texto: 'Pedir a vez', acao: 'pedir', icone: 'mic-off' };
  const place = waiting().findIndex(({ sub }) => sub === me.sub) + 1;
  return { texto: short ? 'Sair da fila' : `Na fila · ${place}º — cancelar`, acao: 'pedir', pressed: short, icone: 'mic-off' };
}

function drawActions(place: HTMLElement) {
  const me = self();
  const step = ownStep(false);
  const limit = salaAtual()?.limite;
  redraw(
    place,
    html`
      <button class="btn quiet">${icon('log-out')}Sair da sala</button>
      ${stepButton(step, me?.pediu ? 'btn quiet' : 'btn')}
      ${
        me?.papel === 'admin' &&
        html`<div class="field"><label for="voz-vozes">Vozes ao mesmo tempo</label>
          <select id="voz-vozes">${[1, 2, 3, 4, 5, 6, 7, 8].map((n) => (n === limit ? html`<option selected>${n}</option>` : html`<option>${n}</option>`))}</select></div>`
      }`,
  );
  $('button', place)?.addEventListener('click', sairSala);
  wire(place, [step]);
  $<HTMLSelectElement>('select', place)?.addEventListener('change', ({ target }) =>
    acaoSala('limite', { valor: Number((target as HTMLSelectElement).value) }),
  );
}

const stepButton = ({ texto, pressed, icone }: Passo, look: string) =>
  html`<button class="${look}" data-step ${pressed && html`aria-pressed="true"`}>${icone && icon(icone)}${texto}</button>`;

/** Gives the buttons of a place their steps, in the same order. */
function wire(place: HTMLElement, steps: Passo[]) {
  for (const [i, button] of place.querySelectorAll('[data-step]').entries())
    button.addEventListener('click', () => steps[i] && acaoSala(steps[i].acao, steps[i].extra));
}

function drawQueue(place: HTMLElement) {
  const people = waiting();
  place.hidden = !people.length;
  put(
    place,
    html`${
      people.length > 0 &&
      html`<h3>Na fila</h3><ol>${people.map(({ sub, nome }, i) => html`<li class="chip" ${sub === self()?.sub && html`aria-current="true"`}>${i + 1}. <bdi>${nome}</bdi></li>`)}</ol>`
    }`,
  );
}

function drawPeople(place: HTMLElement) {
  const people = salaAtual()?.participantes ?? [];
  const steps = people.map(stepsFor);
  redraw(
    place,
    html`<ul>${people.map(
      (person, i) => html`
        <li class="row ${person.falando && 'speaking'}">
          <span class="dot"></span>
          <span class="grow"><span class="name cut"><bdi>${person.nome}</bdi></span><span class="meta">${tagsOf(person).join(' · ')}</span></span>
          ${steps[i]?.map((step) => stepButton(step, 'btn quiet small'))}
        </li>`,
    )}</ul>`,
  );
  wire(place, steps.flat());
}

const tagsOf = ({ sub, papel, pediu }: ParticipanteVoz) =>
  [sub === self()?.sub && 'você', papel !== 'membro' && papel, pediu && 'pediu a palavra'].filter(Boolean);

/** What a moderator may do about somebody else. */
function stepsFor({ sub: alvo, falando, pediu, papel }: ParticipanteVoz): Passo[] {
  const me = self();
  if (!moderates() || alvo === me?.sub) return [];
  const voice: Passo = falando
    ? { texto: 'Silenciar', acao: 'liberar', extra: { alvo, permitir: false } }
    : { texto: pediu ? 'Dar voz' : 'Abrir voz', acao: 'liberar', extra: { alvo, permitir: true } };
  if (me?.papel !== 'admin') return [voice];
  const isModerator = papel === 'moderador';
  return [
    voice,
    { texto: isModerator ? 'Tirar moderador' : 'Moderador', acao: 'papel', extra: { alvo, papel: isModerator ? 'membro' : 'moderador' } },
  ];
}

/** A line above the group's chat that says the same in short. */
function drawStrip() {
  const strip = $('#grupo-voz-strip');
  if (!strip) return;
  const people = salaAtual()?.participantes;
  strip.hidden = !people;
  if (!people) return strip.replaceChildren();
  const step = ownStep(true);
  const queued = waiting().length;
  const speaking = people.filter(({ falando }) => falando).length;
  strip.classList.toggle('speaking', !!self()?.falando);
  redraw(
    strip,
    html`
      <span class="dot"></span>
      <span class="grow"><b>Sala de voz</b><span class="meta">${speaking} falando · ${queued > 0 && `${queued} na fila · `}${people.length} na sala</span></span>
      ${stepButton({ ...step, icone: undefined }, `btn small ${step.pressed && 'quiet'}`)}
      <button class="btn quiet small">Ver sala</button>`,
  );
  wire(strip, [step]);
  $('button:last-child', strip)?.addEventListener('click', () => $('#grupo-voz')?.scrollIntoView({ behavior: 'smooth', block: 'center' }));
}
