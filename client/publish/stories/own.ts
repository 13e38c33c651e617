/*
 * Draws the signed-in person's photos, taken from their own group in `stories.groups`, into the
 * card and the settings. It loads nothing and shows what the shared state holds at the time of the
 * call. Without the card on the page or without a user it returns early, and the settings stay
 * untouched as well.
 */
import { changePicture } from '../../shell/dom/pictures';
import { $ } from '../../shell/dom/query';
import { html } from '../../shell/html';
import { state } from '../../shell/state';
import { gerarAvatar } from '../../shell/ui/avatar';
import type { Story } from '../records';
import { redraw } from './redraw';
import { stillOf, stories } from './state';

const MOST = 4;

/**
 * Numbers start at 1. Only an empty place is a button; a filled one cannot be pressed.
 */
const slot = (photo: Story | undefined, number: number) =>
  photo
    ? html`<span class="slot"><img src="${stillOf(photo)}" alt="Foto ${number}" width="36" height="48" data-name="${state.user?.name}"><b>${number}</b></span>`
    : html`<button class="slot" aria-label="Adicionar foto ${number}">+<b>${number}</b></button>`;

/** Draws what the person shows to others now, with the ways to show more. */
export function atualizarMinhaFotoVovovo() {
  const card = $('#vovovo-minhas-fotos-card');
  const { user } = state;
  if (!card || !user) return;
  // Without a group of one's own the list is empty and the card offers four empty places. With six
  // items the first four are used, and the text reads 4/4.
  const photos = (stories.groups.find(({ isMe }) => isMe)?.items ?? []).slice(0, MOST);
  const many = photos.length;
  // Two photos give two pictures, two empty places and a button reading (2/4); at four the button
  // speaks of replacing instead.
  redraw(
    card,
    html`
    <div class="slots">${Array.from({ length: MOST }, (_, i) => slot(photos[i], i + 1))}</div>
    <button class="btn quiet small">${many === MOST ? 'Substituir foto' : `+ Adicionar foto (${many}/${MOST})`}</button>
    <p class="about">
      <b class="now" data-active="${many > 0}">${many ? `${many}/${MOST} Fotos Ativas` : 'Sem foto ativa'}</b>
      <span class="meta">${
        many
          ? `Você tem ${many} de ${MOST} fotos visíveis no topo da Zazur e no baralho de encontros.`
          : 'Poste até 4 fotos verticais para aparecer em miniatura no topo da Zazur e receber curtidas.'
      }</span>
    </p>`,
  );

  // The settings show the main one, too.
  const preview = $<HTMLImageElement>('#vovovo-cfg-foto-preview');
  const status = $('#vovovo-cfg-foto-status');
  // Falls back from the first photo to the account picture, and from there to a letter avatar.
  if (preview) changePicture(preview, photos[0] ? stillOf(photos[0]) : user.picture || gerarAvatar(user.name || 'Você'));
  if (status) {
    status.textContent = many
      ? 'Sua foto ativa está aparecendo nos mini quadros verticais da Zazur e no Vovovo.'
      : 'Nenhuma foto ativa no momento. Poste uma foto vertical para aparecer no topo da Zazur!';
  }
}
