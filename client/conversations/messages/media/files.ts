import { showSignInHint } from '../../../shell/account/guest';
import { blockReload } from '../../../shell/boot/reload-guard';
import type { UploadResult } from '../../../shell/records';
import { enviarArquivoComProgresso } from '../../../shell/request';
import { confirmarAcao } from '../../../shell/sheet';
import { state } from '../../../shell/state';
import { isRefusal } from '../../chat/outbox';
import { prToast } from '../../format';
import { field } from '../conversation/field';
import { log, outbox, pollDmMessages, postMessage } from '../conversation/messages';
import { part } from '../conversation/view';
import { dm } from '../state';
import { addUpload, drawUploads, findUpload, type PendingUpload, removeUploads } from './uploads';

/** The largest file that a message takes. */
export const PA_LIMITE_MIDIA = 12 * 1024 * 1024;

const chooser = part<HTMLInputElement>('pr-file-input');
const camera = part<HTMLInputElement>('pr-camera-input');

/** Lets somebody choose a photo or a document, or take a photo. */
export function prEscolherAnexo(mode: 'image' | 'camera' | 'file') {
  if (mode === 'camera') return camera.click();
  chooser.accept = mode === 'file' ? 'application/pdf' : 'image/jpeg,image/png,image/webp';
  chooser.click();
}

/** A file was chosen. */
function prEnviarArquivo({ currentTarget }: Event) {
  const input = currentTarget as HTMLInputElement;
  const [file] = input.files ?? [];
  input.value = ''; // the same file can be chosen again
  if (file) send(file);
}

function send(file: File) {
  if (!dm.convId) return;
  if (!state.user) return void showSignInHint();
  if (file.size > PA_LIMITE_MIDIA) return prToast('Arquivo grande demais (máx. 12 MB).');
  void prSubirMidia(file, file.type === 'application/pdf' ? 'file' : 'image');
}

/** Sends a file to a conversation: the one on screen, unless it was made for another. */
export async function prSubirMidia(file: File, kind: PendingUpload['kind'], duration = 0, conversation = dm.convId) {
  if (!conversation) return;
  const parcel: PendingUpload = { conversation, key: crypto.randomUUID(), file, kind, duration };
  const done = blockReload('sending');
  addUpload(parcel);
  log.toEnd();
  prToast('Enviando…');
  await deliver(parcel);
  done();
}

class Refused extends Error {}

async function deliver(parcel: PendingUpload) {
  const { conversation, key, file, kind, duration } = parcel;
  parcel.stuck = false;
  drawUploads();
  try {
    const sent = await upload(file, kind);
    const message = {
      kind,
      mediaKey: sent.key,
      mediaType: sent.mime || file.type,
      mediaName: sent.name || file.name,
      mediaSize: sent.size ?? file.size,
      durationMs: duration,
    };
    const reply = await outbox.inTurn(conversation, () => stubborn(() => postMessage(conversation, message, { key })));
    if (reply.unauthorized) throw new Refused('Entre na sua conta para enviar.');
    if (conversation !== dm.convId) removeUploads([key]);
    await pollDmMessages();
  } catch (error) {
    if (error instanceof Refused || isRefusal(error)) {
      removeUploads([key]);
      prToast((error as Error).message);
    } else {
      parcel.stuck = true; // a recording exists nowhere else
      drawUploads();
      prToast('Não deu para enviar a mídia.');
    }
  }
}

async function upload(file: File, kind: PendingUpload['kind']): Promise<UploadResult> {
  const form = new FormData();
  form.append('image', file, file.name || (kind === 'audio' ? 'voz.webm' : 'midia'));
  form.append('target', 'dm');
  const { ok, data } = await stubborn(async () => {
    const reply = await enviarArquivoComProgresso('/api/upload', form);
    if (reply.status >= 500) throw new Error(reply.data.error);
    return reply;
  });
  if (!ok || !data.key) throw new Refused(data.error || 'Falha no envio.');
  return data;
}

/** Tries something three times before it believes that the line is broken. */
async function stubborn<T>(work: () => Promise<T>): Promise<T> {
  for (let tries = 1; ; tries++) {
    try {
      return await work();
    } catch (error) {
      if (tries === 3 || isRefusal(error)) throw error;
      await new Promise((resolve) => window.setTimeout(resolve, 700 * tries));
    }
  }
}

/** A picture that was pasted or dropped opens once like all others, so it is asked for before it leaves. */
async function offer(file: File | undefined, event: Event) {
  if (!file || !/^image\/|^application\/pdf$/.test(file.type)) return;
  event.preventDefault();
  const conversation = dm.opened;
  const what = file.type === 'application/pdf' ? 'este documento' : 'esta foto';
  const yes = await confirmarAcao(`Enviar ${what}?`, 'Enviar', { desc: 'Abre uma vez só.', perigo: false });
  if (yes && conversation === dm.opened) send(file);
}

export function startFiles() {
  chooser.addEventListener('change', prEnviarArquivo);
  camera.addEventListener('change', prEnviarArquivo);
  field.addEventListener('paste', (event) => {
    const { files, types } = event.clipboardData ?? {};
    if (!types?.includes('text/plain')) void offer(files?.[0], event);
  });
  const view = part('view-conversa');
  view.addEventListener('dragover', (event) => event.dataTransfer?.types.includes('Files') && event.preventDefault());
  view.addEventListener('drop', (event) => void offer(event.dataTransfer?.files[0], event));
  part('pr-parcels').addEventListener('click', ({ target }) => {
    const { resend, discard } = (target as Element).closest('button')?.dataset ?? {};
    const parcel = findUpload(resend ?? discard);
    if (parcel && resend) void deliver(parcel);
    else if (parcel) removeUploads([parcel.key]);
  });
}
