import { MAX_INTERESTS, VOVOVO_INTENTS, VOVOVO_INTERESTS_CATALOG } from '../../../common/dating';
import { redraw } from '../../shell/dom/redraw';
import { html } from '../../shell/html';
import { avisoRapido } from '../../shell/toast';
import { vovovoApp } from '../state';
import { el } from '../view';

const intents = el('cd-intent-picker');
const interests = el('cd-interests-picker');

const chip = (value: string, label: string, chosen: boolean) =>
  html`<button type="button" class="chip" value="${value}" aria-pressed="${chosen}">${label}</button>`;

export const renderVovovoIntentPicker = () =>
  redraw(intents, html`${VOVOVO_INTENTS.map(({ id, emoji, label }) => chip(id, `${emoji} ${label}`, id === vovovoApp.selectedIntent))}`);

export function renderVovovoInterestsPicker() {
  const { selectedInterests } = vovovoApp;
  el('cd-interests-count').textContent = `${selectedInterests.size}/${MAX_INTERESTS}`;
  redraw(interests, html`${VOVOVO_INTERESTS_CATALOG.map((tag) => chip(tag, tag, selectedInterests.has(tag)))}`);
}

/** `changed` runs after each choice. */
export function initPickers(changed: () => unknown) {
  intents.addEventListener('click', ({ target }) => {
    const intent = VOVOVO_INTENTS.find(({ id }) => id === (target as HTMLButtonElement).value);
    if (!intent) return;
    vovovoApp.selectedIntent = vovovoApp.selectedIntent === intent.id ? '' : intent.id;
    renderVovovoIntentPicker();
    changed();
  });
  interests.addEventListener('click', ({ target }) => {
    const tag = (target as HTMLButtonElement).value;
    const { selectedInterests } = vovovoApp;
    if (!tag) return;
    if (!selectedInterests.delete(tag)) {
      if (selectedInterests.size >= MAX_INTERESTS) return avisoRapido(`Você pode escolher até ${MAX_INTERESTS} interesses.`);
      selectedInterests.add(tag);
    }
    renderVovovoInterestsPicker();
    changed();
  });
}
