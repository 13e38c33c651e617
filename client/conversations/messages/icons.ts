import { html } from '../../shell/html';
import { firstLetter } from '../../shell/ui/avatar';
import { icon } from '../../shell/ui/icon';

/** What a message brings beside text, and the sign of what opens once. */
export const PA_ICONE = {
  image: icon('image'),
  audio: icon('audio-lines'),
  file: icon('file-text'),
  olho: icon('eye'),
};

/** Somebody's picture, or the first letter of the name. */
export const face = (name: string | null | undefined, picture: string | null | undefined) =>
  picture ? html`<img src="${picture}" alt="" width="44" height="44">` : html`${firstLetter(name)}`;

/** A counter has room for two digits. */
export const shortCount = (count: number) => (count > 99 ? '99+' : String(count));
