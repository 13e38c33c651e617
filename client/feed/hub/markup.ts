import { html } from '../../shell/html';
import { icon } from '../../shell/ui/icon';

type Door = [area: string, symbol: string, name: string, detail: string, target: string];

/** A target is an address, or the name of what a button opens. */
const DOORS: Door[] = [
  ['city', 'map-pin', 'Perto de você', 'o que acontece na sua região', 'perto'],
  ['chat', 'user-plus', 'Pessoas', 'quem publica coisas boas', 'pessoas'],
  ['pros', 'briefcase', 'Profissionais', 'quem está disponível hoje', '/profissionais'],
  ['events', 'calendar-days', 'Eventos', 'encontros e agendas', '/eventos'],
  ['videos', 'clapperboard', 'Rivir', 'vídeos da cidade', '/flash'],
  ['market', 'shopping-bag', 'Viviz od Evoz', 'produtos e oportunidades', '/feira'],
  ['chat', 'users', 'Grupos', 'discussões por tema', '/grupos'],
  ['videos', 'sparkles', 'Criadores', 'blogueiros para divulgar seu negócio', '/vezoruvaveru'],
  ['radio', 'radio', 'Rádio', 'canais por cidade e bairro', '/radio'],
];

const AREAS: Door[] = [
  ['market', 'shopping-bag', 'Viviz od Evoz', 'Compra e venda', '/feira'],
  ['rides', 'car', 'Trazi', 'Entrega e mobilidade', '/trazi'],
  ['dating', 'heart', 'Vovovo', 'Relacionamentos', '/vovovo'],
  ['chat', 'users', 'Grupos', 'Comunidades e debates', '/grupos'],
  ['events', 'calendar-days', 'Eventos', 'Entretenimento presencial', '/eventos'],
  ['pros', 'briefcase', 'Serviços', 'Profissionais e empresas', '/profissionais'],
];

const doorContent = (symbol: string, name: string, detail: string, mark = '') => html`
  ${icon(symbol)}<span class="name">${name}${mark && html` <span class="tag">${mark}</span>`}</span><span class="meta">${detail}</span>`;

const door = ([area, symbol, name, detail, target]: Door) =>
  target.startsWith('/')
    ? html`<a class="door" data-area="${area}" href="${target}">${doorContent(symbol, name, detail)}</a>`
    : html`<button class="door" data-area="${area}" data-eco="${target}">${doorContent(symbol, name, detail)}</button>`;

/** The styles show as many of the doors as fit whole. */
export const hubRow = html`
  <div class="doors">${DOORS.map(door)}</div>
  <button class="door" id="btn-praca-hub-tudo" aria-haspopup="dialog" aria-label="Mais atalhos">${icon('ellipsis')}<span class="name">Mais</span></button>
  <button class="icon-btn soft" id="btn-fechar-praca-hub" aria-label="Recolher atalhos da Zazur" title="Recolher e subir feed">${icon('chevron-down')}<span class="only-read">Recolher</span></button>`;

export const hubSheet = html`
  <dialog class="sheet" id="praca-hub-sheet" closedby="any" aria-labelledby="praca-hub-title">
    <form class="sheet-head" method="dialog">
      <div><p class="meta">🏙️ A Vedaz Idezave</p><h2 id="praca-hub-title">O centro da sua Vedaz Idezave</h2></div>
      <button class="icon-btn" aria-label="Fechar">${icon('x')}</button>
    </form>
    <p class="meta">Pessoas, serviços, eventos e conversas num só lugar.</p>
    <div class="doors">${DOORS.map(door)}</div>
    <section id="praca-momento" aria-label="Momento Voralê" hidden></section>
    <section class="network" aria-labelledby="praca-network-title">
      <p class="meta">Voralê</p>
      <h3 id="praca-network-title">Ecossistema integrado</h3>
      <p class="meta">Um só cadastro, uma só cidade. Cada área cuida do seu assunto — e tudo desemboca na Zazur.</p>
      <div class="doors">
        <a class="door" data-area="city" href="/">${doorContent('house', 'Vedaz Idezave', 'Feed, descoberta, interação e oportunidades', 'aqui')}</a>
        ${AREAS.map(door)}
        <span class="door">${doorContent('newspaper', 'Educação', 'Cursos e conhecimento', 'em breve')}</span>
      </div>
      <h3>Outros recursos</h3>
      <p class="links"><a class="link" href="/flash">Rivir</a><a class="link" href="/radio">Rádio</a><a class="link" href="/vezoruvaveru">Criadores</a></p>
      <p class="meta">Tudo acessível também pelo menu lateral e pela busca.</p>
    </section>
  </dialog>`;

export const reopenButton = html`
  <button class="link" id="btn-reabrir-praca-hub" aria-label="Abrir centro da cidade e atalhos"><span class="only-desk">O centro da sua Vedaz Idezave · </span>Ver atalhos</button>`;
