/*
 * Draws the person's own photos into the card and into the settings preview, whichever of them is
 * on the page. `stories.myPhotos` holds either the list or a word for a load that is running or
 * has failed; for the pictures both words count as no photos, while cardTexts tells them apart.
 * atualizarMinhaFotoVovovo picks the main picture and cardMarkup builds the card around it.
 * Nothing is loaded here, so the card has to be redrawn when the shared state changes.
 */
import { changePicture } from '../../../shell/dom/pictures';
import { $ } from '../../../shell/dom/query';
import { redraw } from '../../../shell/dom/redraw';
import { html } from '../../../shell/html';
import { state } from '../../../shell/state';
import { gerarAvatar } from '../../../shell/ui/avatar';
import type { Story } from '../../records';
import { stories, thumbnailUrl } from '../state';

const MAX_PHOTOS = 4;

/** Redraws the my-photos card and its counterpart in the settings, where they are on the page. */
export function atualizarMinhaFotoVovovo() {
  const { user } = state;
  // The cut also limits the count in the texts: five photos read 4/4, and the fifth is not shown.
  const photos = Array.isArray(stories.myPhotos) ? stories.myPhotos.slice(0, MAX_PHOTOS) : [];
  // A guest gets a letter avatar. Otherwise the first photo wins, then the account picture, then
  // an avatar made from the name.
  const mainPhoto = !user
    ? gerarAvatar('Visitante')
    : photos[0]
      ? thumbnailUrl(photos[0])
      : user.picture || gerarAvatar(user.name || 'Você');

  const card = $('#vovovo-minhas-fotos-card');
  if (card) redraw(card, cardMarkup(mainPhoto, photos));

  const preview = $<HTMLImageElement>('#vovovo-cfg-foto-preview');
  const status = $('#vovovo-cfg-foto-status');
  if (preview) changePicture(preview, mainPhoto);
  if (status) {
    status.textContent = photos.length
      ? 'Sua foto ativa está aparecendo nos mini quadros verticais da Zazur e no Vovovo.'
      : 'Nenhuma foto ativa no momento. Poste uma foto vertical para aparecer no topo da Zazur!';
  }
}

/**
 * The order matters: a guest, a running load and a failed one all arrive with a count of 0, and
 * would otherwise be told that they have no active photo.
 */
function cardTexts(count: number) {
  if (!state.user) return { tag: 'Entre na conta', description: 'Acesse sua conta para postar suas fotos no Vovovo.', action: 'Entrar' };
  if (stories.myPhotos === 'loading') return { tag: 'Carregando…', description: '', action: '+ Adicionar foto' };
  if (stories.myPhotos === 'failed')
    return { tag: 'Suas fotos não carregaram', description: 'Confira sua conexão.', action: '+ Adicionar foto' };
  return {
    tag: count ? `${count}/${MAX_PHOTOS} Fotos Ativas` : 'Sem foto ativa',
    description: count
      ? `Você tem ${count} de ${MAX_PHOTOS} fotos visíveis no topo da Zazur e no baralho de encontros.`
      : 'Poste até 4 fotos verticais para aparecer em miniatura no topo da Zazur e receber curtidas.',
    action: count === MAX_PHOTOS ? 'Substituir foto' : `+ Adicionar foto (${count}/${MAX_PHOTOS})`,
  };
}

function cardMarkup(mainPhoto: string, photos: Story[]) {
  const { tag, description, action } = cardTexts(photos.length);
  // There are four places whatever the count: with two photos, 1 and 2 are pictures, 3 and 4 are
  // buttons. Guests and failed loads get no places, but a running load shows four empty ones.
  const slots = state.user && stories.myPhotos !== 'failed' && Array.from({ length: MAX_PHOTOS }, (_, i) => slot(photos[i], i + 1));
  return html`
    <img id="cmf-foto-preview" src="${mainPhoto}" alt="Sua foto principal" width="104" height="140" data-name="${state.user?.name}">
    <p class="about">
      <b class="name now" id="cmf-status-tag" role="status" data-active="${photos.length > 0}">${tag}</b>
      <span class="meta" id="cmf-desc">${description}</span>
    </p>
    ${slots && html`<div id="vovovo-slots-fotos">${slots}</div>`}
    <button class="btn wide" id="cmf-btn-postar">${action}</button>`;
}

/**
 * A filled place is a span and an empty one a button, so that a click handler looking for buttons
 * ignores the photos. `data-name` supplies the letter avatar if the picture fails to load.
 */
const slot = (photo: Story | undefined, number: number) =>
  photo
    ? html`<span class="slot"><img src="${thumbnailUrl(photo)}" alt="Foto ${number}" width="84" height="112" data-name="${state.user?.name}"><b>${number}</b></span>`
    : html`<button class="slot" aria-label="Adicionar foto ${number}">+<b>${number}</b></button>`;
