import { html } from '../../shell/html';
import { icon } from '../../shell/ui/icon';

type Door = [area: string, symbol: string, name: string, line: string, href: string];

const doors: Door[] = [
  ['pros', 'briefcase', 'Profissionais', 'quem está disponível hoje', '/profissionais'],
  ['events', 'calendar-days', 'Eventos', 'encontros e agendas', '/eventos'],
  ['videos', 'clapperboard', 'Rivir', 'vídeos da cidade', '/flash'],
  ['market', 'shopping-bag', 'Viviz od Evoz', 'produtos e oportunidades', '/feira'],
  ['chat', 'users', 'Grupos', 'discussões por tema', '/grupos'],
  ['videos', 'sparkles', 'Criadores', 'blogueiros para divulgar seu negócio', '/vezoruvaveru'],
  ['radio', 'radio', 'Rádio', 'canais por cidade e bairro', '/radio'],
];

const areas: Door[] = [
  ['market', 'shopping-bag', 'Viviz od Evoz', 'Compra e venda', '/feira'],
  ['rides', 'car', 'Trazi', 'Entrega e mobilidade', '/trazi'],
  ['dating', 'heart', 'Vovovo', 'Relacionamentos', '/vovovo'],
  ['chat', 'users', 'Grupos', 'Comunidades e debates', '/grupos'],
  ['events', 'calendar-days', 'Eventos', 'Entretenimento presencial', '/eventos'],
  ['pros', 'briefcase', 'Serviços', 'Profissionais e empresas', '/profissionais'],
];

const inside = (symbol: string, name: string, line: string, mark = '') => html`
  ${icon(symbol)}<span class="name">${name}${mark && html` <span class="tag">${mark}</span>`}</span><span class="meta">${line}</span>`;

const door = ([area, symbol, name, line, href]: Door) =>
  html`<a class="door" data-area="${area}" href="${href}">${inside(symbol, name, line)}</a>`;

/** The hub: one shelf with a tip, the doors and the map of the whole network. */
export const square = html`
  <div class="strip">
    <header>
      <p class="meta">🏙️ A Vedaz Idezave</p>
      <h2>O centro da sua Vedaz Idezave</h2>
      <p class="meta">Pessoas, serviços, eventos e conversas num só lugar.</p>
      <button class="btn quiet small" id="btn-fechar-praca-hub" aria-label="Recolher atalhos da Zazur" title="Recolher e subir feed">Recolher ▲</button>
    </header>
    <section id="praca-momento" aria-label="Momento Voralê" hidden></section>
    <div class="doors">
      <button class="door" data-eco="perto">${inside('map-pin', 'Perto de você', 'o que acontece na sua região')}</button>
      <button class="door" data-eco="pessoas">${inside('user-plus', 'Pessoas', 'quem publica coisas boas')}</button>
      ${doors.map(door)}
    </div>
    <section class="network" aria-label="Ecossistema integrado">
      <div>
        <p class="meta">Voralê</p>
        <h3>Ecossistema integrado</h3>
        <p class="meta">Um só cadastro, uma só cidade. Cada área cuida do seu assunto — e tudo desemboca na Zazur.</p>
      </div>
      <div class="doors">
        <a class="door" data-area="city" href="/">${inside('house', 'Vedaz Idezave', 'Feed, descoberta, interação e oportunidades', 'aqui')}</a>
        ${areas.map(door)}
        <span class="door">${inside('newspaper', 'Educação', 'Cursos e conhecimento', 'em breve')}</span>
      </div>
      <div>
        <h3>Outros recursos</h3>
        <p class="links"><a href="/flash">Rivir</a><a href="/radio">Rádio</a><a href="/vezoruvaveru">Criadores</a></p>
        <p class="meta">Tudo acessível também pelo menu lateral e pela busca.</p>
      </div>
    </section>
  </div>`;

export const reopen = html`
  <button class="btn quiet small" id="btn-reabrir-praca-hub" aria-label="Abrir centro da cidade e atalhos"><span class="cut">O centro da sua Vedaz Idezave</span> · Ver atalhos</button>`;
