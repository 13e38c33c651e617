import { joined } from '../../../common/text';
import { html, type Markup, put } from '../../shell/html';
import { latest } from '../../shell/net/latest';
import { get } from '../../shell/request';
import { state } from '../../shell/state';
import { avatar } from '../../shell/ui/avatar';
import { withBusyButton } from '../../shell/ui/busy-button';
import { emptyBlock } from '../../shell/ui/list';
import { retryBlock } from '../../shell/ui/retry';
import { atualizarBadgesVovovo } from '../frame';
import { acaoPerfilVovovo } from '../like';
import { intentText, nameAndAge, verifiedMark } from '../person';
import type { VovovoCard, VovovoInteracoes } from '../records';
import { onDraw, vovovoApp } from '../state';
import { el } from '../view';
import { abrirDetalheVovovo } from './detail';

const wrap = el('cd-matches-wrap');
const nextLoad = latest();

const talk = ({ sub, convId }: VovovoCard) =>
  convId
    ? html`<a class="btn quiet small" href="/devu-vave/${convId}">💬 Conversar</a>`
    : html`<button class="btn quiet small" data-papo-sub="${sub}">💬 Conversar</button>`;

const arrowButton = (label: string) => () => html`<button class="btn quiet small" data-arrow>${label}</button>`;

const row = (person: VovovoCard, action: Markup) => html`
  <div class="row" data-sub="${person.sub}">
    <button class="open" data-detail>
      ${avatar(person.name, person.photo, { online: person.online })}
      <span class="grow">
        <span class="name">${nameAndAge(person)}${verifiedMark(person)}</span>
        <span class="meta">${joined(person.cityName || 'Brasil', intentText(person))}</span>
      </span>
    </button>
    ${action}
  </div>`;

const section = (title: string, people: VovovoCard[], action: (person: VovovoCard) => Markup, note?: string) =>
  people.length > 0 &&
  html`<section><h2>${title} <span class="count quiet">${people.length}</span></h2>${note && html`<p class="meta">${note}</p>`}${people.map((one) => row(one, action(one)))}</section>`;

async function carregarVovovoInteracoes() {
  if (!state.user)
    return put(
      wrap,
      emptyBlock(
        html`<p>Entre na sua conta para ver seus matches e quem curtiu você.</p><button class="btn" data-vovovo="entrar">Entrar</button>`,
      ),
    );
  const signal = nextLoad();
  if (!wrap.querySelector('section')) put(wrap, html`<p class="loading">Carregando seus matches e curtidas…</p>`);
  try {
    const { counts, matches, flechadasRecebidas, curtidasRecebidas } = await get<VovovoInteracoes>('/api/vovovo/interactions', { signal });
    vovovoApp.counts = counts;
    vovovoApp.interactions = {
      matches: matches.map(sharedRecord),
      flechadasRecebidas: flechadasRecebidas.map(sharedRecord),
      curtidasRecebidas: curtidasRecebidas.map(sharedRecord),
    };
  } catch {
    if (!signal.aborted) wrap.replaceChildren(retryBlock('Não foi possível carregar agora. Tente novamente.', carregarVovovoInteracoes));
    return;
  }
  atualizarBadgesVovovo();
  renderVovovoInteracoes();
}

/** Somebody who is in the deck, too, has one record, so that an arrow sent here shows there. */
function sharedRecord(person: VovovoCard) {
  const held = vovovoApp.cards.find(({ sub }) => sub === person.sub);
  return held ? Object.assign(held, person) : person;
}

function renderVovovoInteracoes() {
  const { matches, flechadasRecebidas, curtidasRecebidas } = vovovoApp.interactions;
  const sections = [
    section('💘 Seus Matches', matches, talk),
    section(
      '🏹 Flecharam você',
      flechadasRecebidas,
      arrowButton('💘 Dar Match'),
      'Fleche de volta para dar Match na hora e abrir conversa no Devu Vave.',
    ),
    section('❤️ Curtiram você', curtidasRecebidas, arrowButton('🏹 Flechar')),
  ];
  put(wrap, sections.some(Boolean) ? html`${sections}` : emptyBlock(NOBODY_YET));
}

const NOBODY_YET = html`
  <p class="sign" aria-hidden="true">💘</p>
  <h2>Ainda sem matches ou curtidas</h2>
  <p>Complete suas fotos e interesses no perfil e explore pessoas na aba Descobrir.</p>
  <button class="btn" data-vovovo-tab="descobrir">Descobrir pessoas</button>
  <button class="btn quiet" data-vovovo-tab="perfil">Minhas fotos</button>`;

/** The person of a row, as the deck has them: it may have arrived after the lists. */
const personOf = (sub: string | undefined) =>
  [...vovovoApp.cards, ...Object.values(vovovoApp.interactions).flat()].find((one) => one.sub === sub);

wrap.addEventListener('click', ({ target }) => {
  const button = (target as Element).closest('button');
  const person = personOf(button?.closest<HTMLElement>('[data-sub]')?.dataset.sub);
  if (!button || !person) return;
  if (button.matches('[data-detail]')) abrirDetalheVovovo(person);
  if (button.matches('[data-arrow]'))
    void withBusyButton(button, async () => {
      await acaoPerfilVovovo(person, 'flechada');
      await carregarVovovoInteracoes();
    });
});

onDraw('matches', carregarVovovoInteracoes);
