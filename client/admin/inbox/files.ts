import { must } from '../../shell/dom/query';
import { RequestFailure, refusalText, upload, wasAnswered } from '../../shell/request';
import { confirmarAcao } from '../../shell/sheet';
import { withBusyButton } from '../../shell/ui/busy-button';
import { api, errorText } from '../frame/request';
import { toast } from '../frame/sheets';
import { abrirPapo, enableSending, papoEstado } from './inbox';

const IMAGES = ['image/jpeg', 'image/png', 'image/webp'];
const MEGABYTE = 1024 * 1024;

const attach = must<HTMLButtonElement>('#papo-anexar');
const picker = must<HTMLInputElement>('#papo-arquivo');

interface Stored {
  key?: string;
  mime?: string;
  name?: string;
  size?: number;
}

/** Those that arrived, while nobody knows whether their message did: whoever chooses one again sends the same message. */
const unanswered = new Map<string, Stored>();

async function uploadFile(file: File) {
  const form = new FormData();
  form.append('image', file, file.name || 'arquivo');
  form.append('target', 'dm');
  const failed = 'Falha ao enviar o arquivo.';
  const stored = await upload<Stored>('/api/upload', form).catch((error) => {
    throw new RequestFailure(refusalText(error, failed), null);
  });
  if (!stored.key) throw new RequestFailure(failed, null);
  return stored;
}

/** Sends a picture or a document, which the other person can open once. */
async function papoEnviarArquivo(file: File | undefined) {
  const id = papoEstado.ativa;
  if (!file || !id || !papoEstado.aberta) return;
  const isDocument = file.type === 'application/pdf';
  if (!isDocument && !IMAGES.includes(file.type)) return toast('Envie imagem (JPG, PNG, WebP) ou documento PDF.');
  const limit = isDocument ? 12 : 8;
  if (file.size > limit * MEGABYTE) return toast(`Arquivo grande demais (máx. ${limit} MB).`);
  await withBusyButton(
    attach,
    async () => {
      const choice = [id, file.name, file.size, file.lastModified].join();
      const stored = unanswered.get(choice) ?? (await uploadFile(file));
      const { key, mime, name, size } = stored;
      const body = {
        kind: isDocument ? 'file' : 'image',
        mediaKey: key,
        mediaType: mime || file.type,
        mediaName: name || file.name,
        mediaSize: size ?? file.size,
      };
      unanswered.set(choice, stored);
      await api(`/api/admin/papo/${id}`, { method: 'POST', body }).catch((error) => {
        if (wasAnswered(error)) unanswered.delete(choice);
        throw error;
      });
      unanswered.delete(choice);
      toast(isDocument ? 'Documento enviado.' : 'Imagem enviada.');
      if (id === papoEstado.ativa) await abrirPapo(id);
    },
    (error) => toast(errorText(error, 'Não foi possível enviar o arquivo.')),
  );
  enableSending();
}

attach.addEventListener('click', () => picker.click());
picker.addEventListener('change', () => {
  const [file] = picker.files ?? [];
  picker.value = '';
  void papoEnviarArquivo(file);
});

/** A file that was dropped or pasted may have been meant for elsewhere, so it is sent after a question. */
async function offer(event: Event, data: DataTransfer | null) {
  const [file] = data?.files ?? [];
  if (!file || data?.types.includes('text/plain')) return;
  event.preventDefault(); // or the browser would leave the panel to show it
  if (papoEstado.aberta && (await confirmarAcao('Enviar este arquivo?', 'Enviar', { desc: file.name, perigo: false })))
    await papoEnviarArquivo(file);
}

const talk = must('.inbox-talk');
talk.addEventListener('dragover', (event) => event.dataTransfer?.types.includes('Files') && event.preventDefault());
talk.addEventListener('drop', (event) => void offer(event, event.dataTransfer));
talk.addEventListener('paste', (event) => void offer(event, event.clipboardData));
