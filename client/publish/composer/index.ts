import type { ChosenKind } from '../../../common/posts';
import './view';
import { fillCitySelect, onCity } from '../../shell/city';
import { followKeyboard } from '../../shell/dom/keyboard';
import { openLayer } from '../../shell/dom/layers';
import { onNavigation } from '../../shell/router';
import { onSession } from '../../shell/session';
import { state } from '../../shell/state';
import { composer, textField } from '../field';
import { toggleMark } from './attachments';
import { dropLocalPreview, enviarVideoCurto, removerVideoComposer } from './clip';
import { city, nameCity, restoreCity, restoreDraft, saveDraft, showCity } from './draft';
import { aplicarTipo } from './kinds';
import { pickMedia, startMedia } from './media';
import { pending } from './pending';
import { discardFailedPhotos, removePhoto, retryPhotos } from './photos';
import { addOption, togglePoll } from './poll';
import { publish } from './publish';

const phone = matchMedia('(width < 48rem)');
/** Set while the composer fills a phone's screen: the feed's scroll position, and the end of its history entry. */
let fullScreen: { scrollY: number; leave(): void } | undefined;

export function openComposer() {
  if ('open' in composer.dataset) return;
  if (phone.matches) fullScreen = { scrollY, leave: openLayer(closeComposer) };
  composer.dataset.open = '';
  document.documentElement.dataset.writing = ''; // a phone shows nothing else meanwhile
}

/** Collapses it to one field. Its content stays. */
function closeComposer() {
  delete composer.dataset.open;
  delete document.documentElement.dataset.writing;
  textField.blur(); // or the next tap on it would open nothing
  textField.scrollTop = 0;
  composer.querySelector('video')?.pause(); // its controls are hidden now
  fullScreen?.leave();
  if (fullScreen) scrollTo(0, fullScreen.scrollY);
  fullScreen = undefined;
}

const taps: Record<string, (button: HTMLButtonElement) => unknown> = {
  close: closeComposer,
  kind: ({ value }) => aplicarTipo(value as ChosenKind),
  media: pickMedia,
  remove: ({ value }) => removePhoto(Number(value)),
  drop: () => (pending.clip ? removerVideoComposer() : discardFailedPhotos()),
  retry: () => (pending.clip ? enviarVideoCurto() : retryPhotos()),
  sensitive: ({ value }) => toggleMark(value),
  poll: togglePoll,
  option: addOption,
  where: () => showCity(),
  emoji: pickEmoji,
  publish: () => publish(closeComposer),
};

export async function handleTap(button: HTMLElement) {
  const { name } = button as HTMLButtonElement;
  if (name !== 'close' && name !== 'media') openComposer();
  await taps[name]?.(button as HTMLButtonElement);
  saveDraft();
}

async function pickEmoji(button: HTMLButtonElement) {
  const { abrirMidiaPop, inserirNoCampo } = await import('../panel');
  abrirMidiaPop(button, { apenasEmoji: true, onEmoji: (emoji) => inserirNoCampo(textField, emoji) });
}

function renderComposerCities() {
  if (!state.cities.length) return;
  fillCitySelect(city());
  restoreCity();
}

renderComposerCities();
onCity(renderComposerCities);
restoreDraft();
let authorSub = state.user?.sub;
onSession((user) => {
  if (user?.sub !== authorSub) restoreDraft();
  authorSub = user?.sub;
});
startMedia(() => {
  openComposer();
  saveDraft();
});
followKeyboard();
onNavigation(closeComposer);
composer.addEventListener('error', ({ target }) => target instanceof HTMLVideoElement && dropLocalPreview(), true);
composer.addEventListener('input', saveDraft);
city().addEventListener('change', nameCity);
composer.addEventListener('keydown', (event) => {
  if (event.key === 'Escape') closeComposer();
});
