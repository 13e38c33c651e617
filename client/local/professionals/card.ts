import { initials } from '../../../common/text';
import { html, type Value } from '../../shell/html';
import { state } from '../../shell/state';
import { badgeIco, icon } from '../../shell/ui/icon';
import { linkTelefone, linkWhatsApp } from '../../shell/ui/phone-links';
import type { Profissional } from '../records';
import { categoryLabel } from './categories';
import { prosState } from './state';

const TAGS_ON_CARD = 3;

/** They stand in for a picture. */
const proIniciais = (name: string) => initials(name) || 'P';

/** A professional's picture, or the initials. */
export const proAvatar = (name: string, picture: string | null, size = '') =>
  html`<span class="avatar ${size}" aria-hidden="true">${picture ? html`<img src="${picture}" alt="" width="72" height="72" loading="lazy" decoding="async">` : proIniciais(name)}</span>`;

export const joinPlace = (...parts: string[]) => parts.filter(Boolean).join(', ');

export const ratingLine = (rating: number, reviews: number, counted: Value = reviews) =>
  reviews > 0 ? html`<span class="rating">★ ${rating.toFixed(1)} (${counted})</span>` : 'Sem avaliações ainda';

export const detailsUrl = ({ id }: Pick<Profissional, 'id'>) => `/profissionais?id=${id}`;

/** What opens a chat on WhatsApp, with a first sentence. */
export const whatsAppUrl = ({ name, title, phoneWhatsapp }: Profissional, seen: 'seu perfil' | 'sua vitrine') =>
  linkWhatsApp(phoneWhatsapp, `Olá ${name}! Vi ${seen} de ${title || 'serviços'} na Voralê e gostaria de um orçamento.`);

export function renderProCard(pro: Profissional) {
  const { id, sub, name, title, category, isCompany, verified, avatarUrl, neighborhood, city, servicesTags, rating, reviewsCount } = pro;
  const label = categoryLabel(category);
  const isOwn = sub === state.user?.sub;
  const whatsApp = !isOwn && whatsAppUrl(pro, 'seu perfil');
  const phone = !isOwn && linkTelefone(pro.phoneWhatsapp);
  return html`
    <article class="pro" data-pro="${id}">
      <a class="row" href="${detailsUrl(pro)}" data-do="details">
        ${proAvatar(name, avatarUrl, isCompany ? 'thing' : '')}
        <span class="grow">
          <span><b class="name"><bdi>${name}</bdi></b>${verified && badgeIco('azul')}${prosState.boostedPros.has(sub) && html`<span class="boosted" role="img" aria-label="Em destaque" title="Em destaque">📣</span>`}</span>
          <span>${title || label}</span>
          <span class="meta">${ratingLine(rating, reviewsCount)} · 📍 ${joinPlace(neighborhood, city) || 'Atendimento geral'}</span>
          <span class="tags ${servicesTags.length > 0 && 'typed'}">${(servicesTags.length ? servicesTags.slice(0, TAGS_ON_CARD) : [label]).map((tag) => html`<span class="tag">${tag}</span>`)}</span>
        </span>
      </a>
      <p class="actions">
        ${!isOwn && html`<button class="btn quiet small" data-do="talk">${icon('message-circle', 'small')}Conversar</button>`}
        ${whatsApp && html`<a class="btn quiet small" href="${whatsApp}" target="_blank" rel="noopener noreferrer">WhatsApp</a>`}
        ${phone && html`<a class="btn quiet small" href="${phone}">Ligar</a>`}
        <a class="btn quiet small" href="${detailsUrl(pro)}" data-do="details">Perfil</a>
      </p>
    </article>`;
}
