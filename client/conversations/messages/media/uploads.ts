import { must } from '../../../shell/dom/query';
import { html, put } from '../../../shell/html';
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

const box = must('#pr-uploads', view);
let uploads: PendingUpload[] = [];

export function addUpload(pending: PendingUpload) {
  uploads.push(pending);
  drawUploads();
}

export function removeUploads(keys: string[]) {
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
