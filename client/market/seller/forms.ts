import { citiesByState } from '../../shell/city';
import { midiaUrl } from '../../shell/format';
import { html } from '../../shell/html';
import { keepBegunForms } from '../begun-forms';
import { body } from './view';

export const begunForms = keepBegunForms(body);

/** The choices of a list; a pair has a text beside its value. */
export const opcoesDe = (choices: readonly (string | [value: string, text: string])[], current: string) =>
  html`${choices.map((choice) => {
    const [value, text] = typeof choice === 'string' ? [choice, choice] : choice;
    return html`<option value="${value}" ${value === current && html`selected`}>${text}</option>`;
  })}`;

/** The whole country and the network's cities, under their states. */
export const cityChoices = (current: string) => html`
  ${opcoesDe([['todas', 'Brasil inteiro']], current)}
  ${citiesByState().map(
    ([uf, cities]) =>
      html`<optgroup label="${uf}">${opcoesDe(
        cities.map(({ slug, name }) => [slug, name]),
        current,
      )}</optgroup>`,
  )}`;

/** The photo of a listing, or a bag in its place. */
export const thumbnail = (key: string | null | undefined) =>
  key
    ? html`<img class="photo" src="${midiaUrl(key)}" alt="" width="56" height="56" loading="lazy" decoding="async">`
    : html`<span class="photo" aria-hidden="true">🛍️</span>`;
