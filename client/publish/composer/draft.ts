import { blockReload } from '../../shell/boot/reload-guard';
import { cidadeLabel } from '../../shell/city';
import { draft, inComposer } from '../field';
import { drawMarks, hasPhotos } from './attachments';
import { replaceClip } from './clip';
import { aplicarTipo } from './kinds';
import { pending } from './pending';
import { fillPoll, hasPollInput, readPoll } from './poll';

export const city = () => inComposer<HTMLSelectElement>('#composer-city-select');
export const neighborhood = () => inComposer<HTMLInputElement>('.neighborhood input');

/** Shows or hides where the post will be published. */
export function showCity(shown = inComposer('.city').hidden) {
  inComposer('.city').hidden = !shown;
  inComposer('[name=where]').ariaExpanded = String(shown);
}

/** Names beside the pin where the post goes, as the list with the cities is folded away. */
export function nameCity() {
  inComposer('[name=where] > b').textContent = cidadeLabel(city().value);
}

/** What the draft holds besides its text. */
const readExtras = () => ({
  photos: pending.photos,
  clip: pending.clip?.key ? { ...pending.clip, file: null, preview: null } : null,
  sensitive: pending.sensitive,
  kind: pending.kind,
  neighborhood: neighborhood().value,
  city: city().value,
  poll: readPoll(),
  attached: hasPhotos() || !!pending.clip || hasPollInput(),
});

type Extras = Partial<ReturnType<typeof readExtras>> | undefined;

let unblockReload: (() => void) | undefined;

export function saveDraft() {
  draft.keep(readExtras());
  // A reload for an update would lose the files that are not uploaded yet.
  unblockReload?.();
  unblockReload = pending.failedPhotos.length || (pending.clip && !pending.clip.key) ? blockReload('writing') : undefined;
}

/** Fills the composer from the saved draft, or empties it when there is none. */
export function restoreDraft() {
  const saved = draft.rest as Extras;
  Object.assign(pending, { photos: saved?.photos ?? [], failedPhotos: [], sensitive: saved?.sensitive ?? [] });
  replaceClip(saved?.clip ?? null);
  drawMarks();
  fillPoll(saved?.poll ?? null);
  neighborhood().value = saved?.neighborhood ?? '';
  restoreCity();
  aplicarTipo(saved?.kind ?? 'post');
}

/** Runs again when the list of cities has arrived. */
export function restoreCity() {
  const saved = (draft.rest as Extras)?.city;
  if (saved) city().value = saved;
  nameCity();
  if (!['', 'todas'].includes(city().value)) showCity(true); // nobody publishes in one city without seeing it
}
