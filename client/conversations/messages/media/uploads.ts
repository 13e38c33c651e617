import { unsentFilesOf } from '../../../shell/device/kept-files';
import { must } from '../../../shell/dom/query';
import { html, put } from '../../../shell/html';
import { state } from '../../../shell/state';
import { sendingBubble } from '../../chat/outbox';
import { prMidiaTitulo } from '../conversation/bubbles';
import { view } from '../conversation/view';
import type { MessageKind } from '../records';
import { dm } from '../state';

/** A file whose message is not on screen yet. */
export interface PendingUpload {
  convId: number;
  /** The idempotency key of its message. */
  key: string;
  file: File;
  kind: Exclude<MessageKind, 'text'>;
  durationMs: number;
  /** The connection was lost: it waits to be sent again or discarded. */
  failed?: boolean;
}

const storedFiles = () => unsentFilesOf<Omit<PendingUpload, 'key' | 'file'>>(state.user?.sub);

const box = must('#pr-uploads', view);
let uploads: PendingUpload[] = [];
/** The idempotency keys of messages that were drawn. */
const arrived = new Set<string>();

/** Held by the page that sends a file: in the others it has not failed. */
const lockOf = (key: string) => `vorale.envio.${key}`;

/** Draws a file, and keeps it on the device until it has arrived. `send` runs while the other tabs know that it is on its way. */
export async function addUpload(pending: PendingUpload, send: () => Promise<void>) {
  const { key, file, ...about } = pending;
  uploads.push(pending);
  drawUploads();
  await navigator.locks.request(lockOf(key), async () => {
    await storedFiles().keep(key, file, about);
    await send();
  });
}

/** Finds the files that an earlier page could not send. They wait for the person, like those that fail here. */
export async function restoreUploads() {
  const { held = [] } = await navigator.locks.query();
  for (const stored of await storedFiles().all()) {
    const { key } = stored;
    if (arrived.has(key))
      void storedFiles().remove(key); // only the answer was lost
    else if (!findUpload(key) && !held.some(({ name }) => name === lockOf(key))) uploads.push({ ...stored, failed: true });
  }
  drawUploads();
}

export function removeUploads(keys: string[]) {
  for (const key of keys) {
    arrived.add(key);
    if (findUpload(key)) void storedFiles().remove(key);
  }
  if (!uploads.some(({ key }) => keys.includes(key))) return;
  uploads = uploads.filter(({ key }) => !keys.includes(key));
  drawUploads();
}

export const findUpload = (key: string | undefined) => uploads.find((pending) => pending.key === key);

/** Draws the open conversation's pending uploads under its messages. */
export function drawUploads() {
  const shown = uploads.filter(({ convId }) => convId === dm.convId);
  box.hidden = !shown.length;
  put(box, html`${shown.map(uploadBubble)}`);
}

function uploadBubble({ key, kind, file, failed }: PendingUpload) {
  const title = prMidiaTitulo(kind, file.name);
  if (!failed) return sendingBubble(title);
  return html`
    <div class="bubble mine failed">
      <span class="text">${title}</span><small class="meta">Não saiu: a conexão caiu.</small>
      <span class="actions"><button class="btn small" data-resend="${key}">Enviar de novo</button><button class="btn quiet small" data-discard="${key}">Descartar</button></span>
    </div>`;
}
