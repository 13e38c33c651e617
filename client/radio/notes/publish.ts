import type { Recorded } from '../../shell/device/record';
import { $, must } from '../../shell/dom/query';
import { isUnauthorized, post, RequestFailure, refusalText, upload } from '../../shell/request';

const MAX_LETTERS = 280;

/** What was uploaded already: a second try publishes the same file, and so the same post. */
const uploadedKeys = new WeakMap<Blob, string>();

/** Publishes a voice note in the feed. Rejects with an error whose message is for the person. */
export async function publishNote({ blob, seconds }: Recorded, text: string, theme: string | null) {
  const audioKey = uploadedKeys.get(blob) ?? (await uploadSound(blob).catch(explain('Não deu para subir o recado.')));
  uploadedKeys.set(blob, audioKey);
  const body = text.trim().slice(0, MAX_LETTERS);
  await post('/api/posts', { body, audioKey, recadoTema: theme, audioDuration: seconds }).catch(explain('Não deu para publicar o recado.'));
}

async function uploadSound(blob: Blob) {
  const type = blob.type || 'audio/webm';
  const extension = type.includes('mp4') ? 'm4a' : type.includes('ogg') ? 'ogg' : 'webm';
  const form = new FormData();
  form.append('image', new File([blob], `recado.${extension}`, { type }));
  form.append('target', 'radio');
  return (await upload<{ key: string }>('/api/upload', form)).key;
}

const explain = (refused: string) => (error: unknown) => {
  if (isUnauthorized(error)) throw new Error('Entre na sua conta para publicar o recado.');
  throw new Error(error instanceof RequestFailure ? refusalText(error, refused) : 'Não deu para publicar o recado agora.');
};

/** Lets one chip of a group be chosen, or none: a second tap takes it back. */
export function wireChips(group: HTMLElement) {
  group.addEventListener('click', ({ target }) => {
    const chip = (target as Element).closest('button');
    if (chip) selectChip(group, chip.ariaPressed === 'true' ? undefined : chip);
  });
}

export function selectChip(group: HTMLElement, chosen?: HTMLElement) {
  for (const chip of group.querySelectorAll('button')) chip.ariaPressed = String(chip === chosen);
}

/** The key of the chosen chip: a theme's or a category's. */
export function chosenTheme(group: string) {
  const { tema, cat } = $('[aria-pressed="true"]', must(group))?.dataset ?? {};
  return tema ?? cat ?? null;
}
