import { inQuotes, joined, shorten } from '../../../common/text';
import { ajustarImagem } from '../../shell/dom/pictures';
import { redraw } from '../../shell/dom/redraw';
import { element, html } from '../../shell/html';
import { icon } from '../../shell/ui/icon';
import { fmtKm, intentText, interestTags, nameAndAge, photoSteps, picturesOf } from '../person';
import type { VovovoCard } from '../records';

const MAX_BIO_LENGTH = 110;
const MAX_INTERESTS_SHOWN = 5;

/** A person's card: the photo alone while it lies behind another, and all the rest once it is the active one. */
export const newCard = ({ sub }: VovovoCard) =>
  element(html`
    <article class="person" data-sub="${sub}">
      <div class="photo"></div>
      <div class="over"></div>
      <p class="stamp" data-for="curtida" aria-hidden="true"><b>CURTIR</b></p>
      <p class="stamp" data-for="passar" aria-hidden="true"><b>PASSAR</b></p>
      <p class="stamp" data-for="flechada" aria-hidden="true"><b>FLECHADA</b></p>
    </article>`);

/** The pictures of the cards on screen and the ones that may come next. Each is fetched and decoded before it is shown. */
const pictures = new Map<string, HTMLImageElement>();

/** One of somebody's photos, or the main one. */
export function pictureFor(person: VovovoCard, address = picturesOf(person)[0]) {
  const key = `${person.sub} ${address}`; // two people may have the same letter
  const known = pictures.get(key);
  if (known) return known;
  const image = new Image();
  Object.assign(image, { alt: `Foto de ${person.name}`, draggable: false, decoding: 'sync', sizes: '(width < 30rem) 100vw, 440px' });
  image.dataset.person = person.name;
  image.src = address;
  ajustarImagem(image);
  pictures.set(key, image);
  image.decode().catch(() => {}); // one that fails shows the letter instead
  return image;
}

/** Lets go of all pictures but these. */
export function keepPictures(needed: Set<HTMLImageElement>) {
  for (const [key, image] of pictures) if (!needed.has(image)) pictures.delete(key);
}

export function showPhoto(card: HTMLElement, image: HTMLImageElement) {
  const frame = card.querySelector('.photo');
  if (frame?.firstChild !== image) frame?.replaceChildren(image);
}

const place = ({ cityName, city, region }: VovovoCard) => [cityName || city, region].filter(Boolean).join(', ') || 'Brasil';

const motto = ({ tagline, bio }: VovovoCard) => (tagline || bio) && inQuotes(tagline || shorten(bio, MAX_BIO_LENGTH));

export function drawOver(card: HTMLElement, person: VovovoCard, photoIdx: number) {
  const { online, verified, matchComigo, flechouParaMim, curtidaPorMim, work } = person;
  const marks = [
    online && html`<span class="mark now">Online</span>`,
    verified && html`<span class="mark">✓ Selfie verificada</span>`,
    matchComigo ? html`<span class="mark">💘 Match</span>` : flechouParaMim && html`<span class="mark">🏹 Flechou você</span>`,
    intentText(person) && html`<span class="mark">${intentText(person)}</span>`,
  ];
  const over = card.querySelector('.over');
  const where = joined(place(person), fmtKm(person.km), work && `💼 ${work}`);
  if (!over) return;
  redraw(
    over,
    html`
      ${photoSteps({ total: picturesOf(person).length, shown: photoIdx })}
      <p class="marks">${marks}</p>
      <button class="icon-btn info" data-detail aria-label="Ver perfil completo" title="Ver perfil completo">${icon('info')}</button>
      <div class="about">
        ${curtidaPorMim && html`<span class="mark liked">você curtiu</span>`}
        <h2>${nameAndAge(person)}</h2>
        <p class="where">📍 ${where}</p>
        ${motto(person) && html`<p class="motto">${motto(person)}</p>`}
        ${interestTags(person, MAX_INTERESTS_SHOWN)}
      </div>`,
  );
}
