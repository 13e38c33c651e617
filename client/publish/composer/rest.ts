import { blockReload } from '../../shell/boot/reload-guard';
import { draft, part } from '../field';
import { drawMarks } from './attached';
import { replaceClip } from './clip';
import { aplicarTipo } from './kinds';
import { pending } from './pending';
import { fillPoll, typedPoll } from './poll';

export const city = () => part<HTMLSelectElement>('#composer-city-select');
export const neighborhood = () => part<HTMLInputElement>('.neighborhood input');

/** Shows or hides where the post will be published. */
export function showCity(shown = part('.city').hidden) {
  part('.city').hidden = !shown;
  part('[name=where]').ariaExpanded = String(shown);
}

/** What belongs to the text and survives a reload with it. */
const rest = () => ({
  photos: pending.photos,
  clip: pending.clip?.key ? { ...pending.clip, file: null, preview: null } : null,
  sensitive: pending.sensitive,
  kind: pending.kind,
  neighborhood: neighborhood().value,
  city: city().value,
  poll: typedPoll(),
});

type Rest = Partial<ReturnType<typeof rest>> | undefined;

let release: (() => void) | undefined;

export function keepRest() {
  draft.keep(rest());
  // A new version must not take files that are on this device alone.
  release?.();
  release = pending.unsent.length || (pending.clip && !pending.clip.key) ? blockReload('writing') : undefined;
}

/** Brings back what the person left here. */
export function restore() {
  const kept = draft.rest as Rest;
  Object.assign(pending, { photos: kept?.photos ?? [], unsent: [], sensitive: kept?.sensitive ?? [] });
  replaceClip(kept?.clip ?? null);
  drawMarks();
  fillPoll(kept?.poll ?? null);
  neighborhood().value = kept?.neighborhood ?? '';
  restoreCity();
  aplicarTipo(kept?.kind ?? 'post');
}

/** Runs again when the list of cities has arrived. */
export function restoreCity() {
  const kept = (draft.rest as Rest)?.city;
  if (kept) city().value = kept;
  if (!['', 'todas'].includes(city().value)) showCity(true); // nobody publishes in one city without seeing it
}
