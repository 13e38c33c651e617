import { html, put } from '../../../shell/html';
import { icon } from '../../../shell/ui/icon';
import { prMidiaTitulo } from '../conversation/bubbles';
import { part } from '../conversation/view';
import type { MessageKind } from '../records';
import { dm } from '../state';

/** A file on its way. */
export interface PendingUpload {
  conversation: number;
  /** Names the message that will bring it. */
  key: string;
  file: File;
  kind: Exclude<MessageKind, 'text'>;
  duration: number;
  /** The line broke: it waits for somebody to send it again. */
  stuck?: boolean;
}

const box = part('pr-parcels');
let uploads: PendingUpload[] = [];

export function addUpload(parcel: PendingUpload) {
  uploads.push(parcel);
  drawUploads();
}

/** These have arrived, or will not be sent. */
export function removeUploads(keys: string[]) {
  uploads = uploads.filter(({ key }) => !keys.includes(key));
  drawUploads();
}

export const findUpload = (key: string | undefined) => uploads.find((parcel) => parcel.key === key);

/** Shows under the messages which files are on their way to them. */
export function drawUploads() {
  const here = uploads.filter(({ conversation }) => conversation === dm.convId);
  box.hidden = !here.length;
  put(box, html`${here.map(uploadBubble)}`);
}

function uploadBubble({ key, kind, file, stuck }: PendingUpload) {
  const title = html`<span class="text">${prMidiaTitulo(kind, file.name)}</span>`;
  if (!stuck)
    return html`<div class="bubble mine">${title}<span class="when" role="img" aria-label="Enviando">${icon('clock')}</span></div>`;
  return html`
    <div class="bubble mine stuck">
      ${title}<small class="meta">Não saiu: a conexão caiu.</small>
      <span class="acts"><button class="btn small" data-resend="${key}">Enviar de novo</button><button class="btn quiet small" data-discard="${key}">Descartar</button></span>
    </div>`;
}
