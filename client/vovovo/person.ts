import { vovovoIntentMeta } from '../../common/dating';
import { joined } from '../../common/text';
import { html } from '../shell/html';
import { gerarAvatar } from '../shell/ui/avatar';
import type { VovovoCard } from './records';

/** All that there is to see of somebody: at least the first letter of the name. */
export const picturesOf = ({ photos, photo, name }: VovovoCard): [string, ...string[]] =>
  photos.length ? (photos as [string]) : [photo || gerarAvatar(name)];

/** A photo that cannot be loaded gives way to the letter, once. */
export function vovovoFallbackImg(image: HTMLImageElement, name: string) {
  delete image.dataset.person;
  image.removeAttribute('srcset');
  image.src = gerarAvatar(name || 'Voralê');
}

document.addEventListener(
  'error',
  ({ target }) => {
    if (target instanceof HTMLImageElement && target.dataset.person !== undefined) vovovoFallbackImg(target, target.dataset.person);
  },
  true, // errors of pictures do not bubble
);

/** Drawn, because anybody can write a "✓" behind their name. */
export const verifiedMark = ({ verified }: VovovoCard) =>
  verified &&
  html`<span class="badge" role="img" title="Selfie verificada" aria-label="Selfie verificada"><svg class="seal" aria-hidden="true"><use href="#i-badge-check"/></svg></span>`;

/** The main photo, in the grid. */
export const personPhoto = (person: VovovoCard) =>
  html`<img src="${picturesOf(person)[0]}" alt="" data-person="${person.name}" sizes="(width < 48rem) 50vw, 200px" loading="lazy" decoding="async">`;

export const nameAndAge = ({ name, age }: VovovoCard) => html`<bdi>${name}</bdi>${age && `, ${age}`}`;

export function fmtKm(km: number | null) {
  if (km === null || !Number.isFinite(km)) return '';
  return Math.round(km) < 1 ? 'menos de 1 km' : `${Math.round(km)} km`;
}

/** "Olinda · 6 km" */
export const cityAndDistance = ({ cityName, km }: VovovoCard) => joined(cityName || 'Brasil', fmtKm(km));

/** "💘 Namoro" */
export function intentText({ intent }: VovovoCard) {
  const meta = vovovoIntentMeta(intent);
  return meta && `${meta.emoji} ${meta.short}`;
}

export function interestTags({ interests, commonInterests }: VovovoCard, most = interests.length) {
  const shared = commonInterests.map((tag) => tag.toLowerCase());
  return html`<ul class="interests">${interests.slice(0, most).map((tag) => {
    const isShared = shared.includes(tag.toLowerCase());
    return html`<li class="${isShared ? 'shared' : ''}">${tag}${isShared && html`<span class="only-read"> (em comum)</span>`}</li>`;
  })}</ul>`;
}

interface PhotoSteps {
  total: number;
  shown: number;
}

/** The bars and the two tap zones of somebody with several photos. */
export const photoSteps = ({ total, shown }: PhotoSteps) =>
  total > 1 &&
  html`
    <div class="bars" aria-hidden="true">${Array.from({ length: total }, (_, i) => html`<i class="${i === shown ? 'lit' : ''}"></i>`)}</div>
    <button class="zone" data-photo-step="-1" aria-label="Foto anterior"></button>
    <button class="zone" data-photo-step="1" aria-label="Próxima foto"></button>`;
