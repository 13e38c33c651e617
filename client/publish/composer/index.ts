import './view';
import { fillCitySelect, onCity } from '../../shell/city';
import { followKeyboard } from '../../shell/dom/keyboard';
import { openLayer } from '../../shell/dom/layers';
import { onNavigation } from '../../shell/router';
import { onSession } from '../../shell/session';
import { state } from '../../shell/state';
import { composer, text } from '../field';
import { toggleMark } from './attached';
import { dropLocalPreview, enviarVideoCurto, removerVideoComposer } from './clip';
import { aplicarTipo } from './kinds';
import { pickMedia, startMedia } from './media';
import { pending } from './pending';
import { forgetUnsent, removePhoto, sendAgain } from './photos';
import { addOption, togglePoll } from './poll';
import { publish } from './publish';
import { city, keepRest, restore, restoreCity, showCity } from './rest';

const phone = matchMedia('(width < 48rem)');
/** On a phone the composer takes the whole screen; this is how the feed lay before. */
let before: { height: number; leave(): void } | undefined;

export function openComposer() {
  if ('open' in composer.dataset) return;
  if (phone.matches) before = { height: scrollY, leave: openLayer(closeComposer) };
  composer.dataset.open = '';
  document.documentElement.dataset.writing = ''; // a phone shows nothing else meanwhile
}

/** Makes it a single field again. What it holds stays. */
function closeComposer() {
  delete composer.dataset.open;
  delete document.documentElement.dataset.writing;
  text.blur(); // or the next tap on it would open nothing
  text.scrollTop = 0;
  composer.querySelector('video')?.pause(); // its controls are hidden now
  before?.leave();
  if (before) scrollTo(0, before.height);
  before = undefined;
}

const taps: Record<string, (button: HTMLButtonElement) => unknown> = {
  close: closeComposer,
  kind: ({ value }) => aplicarTipo(value),
  media: pickMedia,
  remove: ({ value }) => removePhoto(Number(value)),
  drop: () => (pending.clip ? removerVideoComposer() : forgetUnsent()),
  retry: () => (pending.clip ? enviarVideoCurto() : sendAgain()),
  sensitive: ({ value }) => toggleMark(value),
  poll: togglePoll,
  option: addOption,
  where: () => showCity(),
  emoji: pickEmoji,
  publish: () => publish(closeComposer),
};

/** What a tap on one of the composer's buttons does. */
export async function press(button: HTMLElement) {
  const { name } = button as HTMLButtonElement;
  if (name !== 'close' && name !== 'media') openComposer();
  await taps[name]?.(button as HTMLButtonElement);
  keepRest();
}

async function pickEmoji(button: HTMLButtonElement) {
  const { abrirMidiaPop, inserirNoCampo } = await import('../panel');
  abrirMidiaPop(button, { apenasEmoji: true, onEmoji: (emoji) => inserirNoCampo(text, emoji) });
}

function fillCities() {
  if (!state.cities.length) return;
  fillCitySelect(city());
  restoreCity();
}

fillCities();
onCity(fillCities);
restore();
let writer = state.user?.sub;
onSession((user) => {
  if (user?.sub !== writer) restore();
  writer = user?.sub;
});
startMedia(() => {
  openComposer();
  keepRest();
});
followKeyboard();
onNavigation(closeComposer);
composer.addEventListener('error', ({ target }) => target instanceof HTMLVideoElement && dropLocalPreview(), true);
composer.addEventListener('input', keepRest);
composer.addEventListener('keydown', (event) => {
  if (event.key === 'Escape') closeComposer();
});
