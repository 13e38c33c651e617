import { html, type Markup } from '../../shell/html';
import { icon } from '../../shell/ui/icon';

const loading = html`<p class="meta wait">Carregando…</p>`;
/** For a longer list, whose room is kept. */
const greyRows = html`<p class="loading wait">Carregando…</p>`;

const list = (id: string, title: string, listId: string, content?: Markup) => html`
  <section class="card" id="${id}"><div class="card-head"><h2>${title}</h2></div><div id="${listId}">${content}</div></section>`;

/** A block that leads to another part of the network. */
const areaCard = (id: string, area: string, symbol: string, title: string, text: string, link: Markup) => html`
  <section class="card area" id="${id}" data-area="${area}">
    <h2>${icon(symbol)}${title}</h2>
    <p class="meta">${text}</p>
    ${link}
  </section>`;

/**
 * The right column, its blocks in their usual order. `hidden` says that a block has nothing to show now; a block that the
 * person took away carries `data-off`. Neither undoes the other.
 */
export const column = html`
  <div class="sheet-head"><h2>Na cidade</h2><button class="icon-btn" popovertarget="column" aria-label="Fechar">${icon('x')}</button></div>
  <section class="card" id="trending-card">
    <div class="card-head"><h2 id="trending-title">Em alta no Brasil</h2></div>
    <div class="trending-list" id="trending-list">${greyRows}</div>
  </section>
  <section class="card" id="aside-descubra" data-descubra>
    <div class="card-head"><h2>Descubra</h2></div>
    <div class="descubra-lista" id="descubra-lista">${loading}</div>
  </section>
  <section class="card" id="aside-onboarding" hidden>
    <div class="card-head"><h2>Bem-vindos à sua cidade</h2></div>
    <p id="onboarding-texto">Conectando você aos vizinhos…</p>
    <p class="links"><a href="/grupos">Grupos locais</a><a href="/eventos">Eventos</a><a href="/profissionais">Profissionais</a></p>
  </section>
  <section class="card" id="aside-boost">
    <div class="card-head"><h2>Impulsionar</h2></div>
    <p class="meta">Destaque seu negócio, anúncio, vídeo ou evento na Vedaz Idezave.</p>
    <p class="name">R$ 30,00 · 15 dias · até 5.000 visualizações</p>
    <button class="btn quiet small" id="btn-boost-rules">Ver regras</button>
  </section>
  ${list('aside-online', 'Online agora', 'online-list', loading)}
  ${list('aside-destaques', 'Destaques da sua cidade', 'destaques-list', greyRows)}
  ${list('aside-quem-seguir', 'Quem seguir', 'suggested-people')}
  ${areaCard(
    'aside-feira',
    'market',
    'shopping-bag',
    'Viviz od Evoz',
    'Compre e venda na sua cidade, com contato direto com o vendedor.',
    html`<a href="/feira">Ver anúncios</a>`,
  )}
  ${areaCard(
    'aside-grupos',
    'chat',
    'users',
    'Grupos',
    'Chat e encontros por cidade e região — do bairro ao Brasil.',
    html`<a href="/grupos">Ver grupos</a>`,
  )}
  ${areaCard(
    'aside-eventos',
    'events',
    'calendar-days',
    'Eventos perto de você',
    'Festas, shows, feiras e encontros na sua cidade.',
    html`<a id="aside-eventos-link" href="/eventos">Ver eventos</a>`,
  )}
  ${areaCard(
    'aside-negocios',
    'pros',
    'briefcase',
    'Negócios locais',
    'Profissionais e empresas da sua região.',
    html`<a id="aside-negocios-link" href="/profissionais">Ver profissionais</a>`,
  )}
  <section class="card" id="aside-convidar">
    <div class="card-head"><h2>Convide seus amigos</h2></div>
    <p class="meta">Convide 3 amigos pelo WhatsApp e ganhe o selo 🏅 Embaixador da Cidade.</p>
    <button class="btn small" id="btn-convidar-wa">Convidar no WhatsApp</button>
    <div id="convite-ranking"></div>
  </section>
  <section class="about">
    <h2>Sobre a Voralê</h2>
    <p>Rede social brasileira por cidade. Feita com carinho no Brasil.</p>
    <p id="about-contact"></p>
  </section>`;
