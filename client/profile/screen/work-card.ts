import { cityName } from '../../feed';
import { must } from '../../shell/dom/query';
import { fmtCount } from '../../shell/format';
import { html, type Markup, put } from '../../shell/html';
import { badgeIco, icon } from '../../shell/ui/icon';
import type { PerfilTrabalho, Profile } from '../records';
import { view } from './view';

const card = must('#profile-trabalho', view);

/** Somebody who drives or delivers has a short card in place of posts: what a customer needs to call them. */
export function pintarPerfilTrabalho({ trazi, isMe }: Pick<Profile, 'trazi' | 'isMe'>) {
  view.classList.toggle('perfil-trabalho', !!trazi);
  card.hidden = !trazi;
  put(card, html`${trazi && workCard(trazi, isMe)}`);
}

function workCard({ nota, corridas, ...work }: PerfilTrabalho, isMe: boolean) {
  const facts = chips(work);
  return html`
    <div class="card-head"><h2>Perfil de trabalho</h2><span class="tag">${icon('car')}Trazi</span></div>
    <p class="meta">Motorista e entregador da rede Trazi. O perfil é resumido de propósito: mostra só o necessário para você chamar.</p>
    ${facts.length > 0 && html`<ul class="facts">${facts.map((fact) => html`<li>${fact}</li>`)}</ul>`}
    <dl>
      <div><dt>nota</dt><dd>${nota ? nota.toFixed(1).replace('.', ',') : '—'}</dd></div>
      <div><dt>corridas</dt><dd>${fmtCount(corridas ?? 0)}</dd></div>
    </dl>
    ${
      isMe
        ? html`<a class="btn quiet wide" href="/motorista">Abrir painel do motorista</a>`
        : html`<a class="btn wide" href="/trazi">${icon('car')}Chamar no Trazi</a>`
    }`;
}

const chips = ({ categoria, cidade, veiculo, fundador, fundadorVaga, verificado }: PerfilTrabalho): Markup[] =>
  [
    categoria && html`${icon('car', 'small')}${categoria}`,
    cidade && html`${icon('map-pin', 'small')}${cityName(cidade, cidade)}`,
    veiculo && html`${icon('shopping-bag', 'small')}${veiculo}`,
    fundador && html`★ Zidove rodazoza${fundadorVaga && ` #${fundadorVaga}`}`,
    verificado && html`${badgeIco('azul')}Verificado`,
  ].filter((chip) => !!chip);
