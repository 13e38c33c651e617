import { placeOf } from '../../shell/draft';
import { html, type Markup, put } from '../../shell/html';
import { icon } from '../../shell/icon';
import type { chatResposta } from '../replies';
import { prMidiaTitulo } from './bubbles';
import type { MessageKind } from './records';
import { dm } from './state';
import { part } from './view';

/** A text on its way. It is kept on the device until the server has answered, so a reload loses nothing. */
export interface Waiting {
  /** Names the write: sent again after a lost answer, it has no second effect. */
  key: string;
  body: string;
  reply: typeof chatResposta.dm;
}

/** A file on its way. */
export interface Parcel {
  conversation: number;
  key: string;
  file: File;
  kind: Exclude<MessageKind, 'text'>;
  duration: number;
  /** The line broke: it waits for somebody to send it again. */
  stuck?: boolean;
}

const box = part('pr-outbox');
const prefixOf = (conversation: number) => placeOf(`envio.${conversation}.`);

const placesOf = (conversation: number) =>
  Object.keys(localStorage)
    .filter((place) => place.startsWith(prefixOf(conversation)))
    .sort();

const read = (place: string): Waiting => JSON.parse(localStorage.getItem(place) ?? '{}');

/** The texts of a conversation that the server has not confirmed, in the order in which they were written. */
export const waitingIn = (conversation: number) => placesOf(conversation).map(read);

let last = 0;

export function keepWaiting(conversation: number, text: Waiting) {
  last = Math.max(Date.now(), last + 1); // two in one moment keep their order
  localStorage.setItem(prefixOf(conversation) + last, JSON.stringify(text));
  drawOutbox();
}

/** Says whether it was there. */
function forget(conversation: number, key: string) {
  const place = placesOf(conversation).find((one) => read(one).key === key);
  if (place) localStorage.removeItem(place);
  return !!place;
}

/** Texts that have arrived and are not among the messages on screen yet. */
let arriving: (Waiting & { conversation: number })[] = [];

/** The server has taken a text; it stays in sight until it is drawn among the messages. */
export function confirmText(conversation: number, text: Waiting) {
  if (forget(conversation, text.key) && conversation === dm.convId) arriving.push({ ...text, conversation });
}

/** These will not be sent. */
export function dropWaiting(conversation: number, texts: Waiting[]) {
  for (const { key } of texts) forget(conversation, key);
  drawOutbox();
}

/** Messages are drawn now: what they bring is under way no more, even if the answer to it was lost. */
export function noteDrawn(conversation: number, keys: string[]) {
  for (const key of keys) forget(conversation, key);
  arriving = arriving.filter(({ key }) => !keys.includes(key));
  parcels = parcels.filter(({ key }) => !keys.includes(key));
}

let parcels: Parcel[] = [];

export function keepParcel(parcel: Parcel) {
  parcels.push(parcel);
  drawOutbox();
}

export function dropParcel(parcel: Parcel) {
  parcels = parcels.filter((one) => one !== parcel);
  drawOutbox();
}

export const parcelNamed = (key: string | undefined) => parcels.find((parcel) => parcel.key === key);

/** Shows under the messages what is still on its way to them. */
export function drawOutbox() {
  const here = <T extends { conversation: number }>({ conversation }: T) => conversation === dm.convId;
  const texts = [...arriving.filter(here), ...(dm.convId ? waitingIn(dm.convId) : [])];
  const files = parcels.filter(here);
  box.hidden = !texts.length && !files.length;
  put(box, html`${texts.map(({ body }) => onItsWay(html`<span class="text">${body}</span>`))}${files.map(parcelBubble)}`);
  box.scrollTop = box.scrollHeight;
}

const onItsWay = (content: Markup) =>
  html`<div class="bubble mine">${content}<span class="when" role="img" aria-label="Enviando">${icon('clock')}</span></div>`;

function parcelBubble({ key, kind, file, stuck }: Parcel) {
  const title = html`<span class="text">${prMidiaTitulo(kind, file.name)}</span>`;
  if (!stuck) return onItsWay(title);
  return html`
    <div class="bubble mine stuck">
      ${title}<small class="meta">Não saiu: a conexão caiu.</small>
      <span class="acts"><button class="btn small" data-resend="${key}">Enviar de novo</button><button class="btn quiet small" data-discard="${key}">Descartar</button></span>
    </div>`;
}
