import { joined } from '../../../common/text';
import { html, type Markup } from '../../shell/html';
import { state } from '../../shell/state';
import { icon } from '../../shell/ui/icon';
import { compacto, dinheiro, iniciais, nota } from './format';
import type { Criador, Oportunidade } from './records';

/** Of a creator who has published nothing yet. */
const USUAL_COLOUR = '#7b2ff7';

const EMOJIS: Record<string, string> = { Gastronomia: '🍔', Moda: '👗', Automóveis: '🚗' };

/** The initials in the colour of the first published video. */
export const cover = ({ nome, portfolio }: Criador) =>
  html`<span class="cover" data-cor="${portfolio[0]?.cor ?? USUAL_COLOUR}" aria-hidden="true">${iniciais(nome)}</span>`;

export const nameLine = ({ nome, handle, selo }: Pick<Criador, 'nome' | 'handle'> & Partial<Criador>): Markup => html`
  <p class="name"><bdi>${nome}</bdi>${handle && html` <span class="meta"><bdi>@${handle}</bdi></span>`}${selo && html` <span class="tag">${icon('badge-check', 'small')}${selo}</span>`}</p>`;

export const placeLine = ({ cidade, categorias }: Criador) => joined(`📍 ${cidade}`, categorias.join(', '));

/** Nobody talks to themselves. */
export const canTalkTo = ({ sub }: Criador) => !!sub && sub !== state.user?.sub;

export const cartaoCriador = (criador: Criador) => html`
  <article class="creator">
    ${cover(criador)}
    <div class="grow">
      ${nameLine(criador)}
      <p class="meta">${placeLine(criador)}</p>
      <p class="meta">${compacto(criador.seguidores)} seguidores · ${compacto(criador.mediaViews)} views · ${nota(criador)}</p>
    </div>
    <p class="price inline">${dinheiro(criador.precoProducao)}${criador.precoProducao > 0 && html`<small>/vídeo</small>`}</p>
    <div class="buttons">
      ${canTalkTo(criador) && html`<button class="btn quiet small" data-papo-sub="${criador.sub}">💬 Devu Vave</button>`}
      <button class="btn quiet small" data-blg-perfil="${criador.id}">Ver perfil</button>
    </div>
  </article>`;

export const cartaoOportunidade = ({
  id,
  negocio,
  conta,
  cidade,
  uf,
  categoria,
  valor,
  titulo,
  descricao,
  servicoLabel,
  minha,
  propria,
}: Oportunidade) => html`
  <article class="card opportunity">
    <header>
      <span class="sign" aria-hidden="true">${EMOJIS[categoria] ?? '📣'}</span>
      <div class="grow">${nameLine({ nome: negocio, handle: conta })}<p class="meta">${cidade} ${uf} · ${categoria}</p></div>
      <p class="price">${dinheiro(valor)}</p>
    </header>
    <h3><bdi>${titulo}</bdi></h3>
    <p>${descricao}</p>
    <footer data-area="videos">
      <span class="tag">${icon('clapperboard', 'small')}${servicoLabel}</span>
${
  propria
    ? html`<button class="btn quiet small" data-blg-ir="perfil">Ver candidaturas</button>`
    : html`<button class="btn small ${minha && 'quiet'}" data-blg-candidatar="${id}" ${minha && html`disabled`}>${minha ? 'Candidatura enviada' : 'Quero este trabalho'}</button>`
}
    </footer>
  </article>`;
