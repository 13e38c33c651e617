import { runIsolated } from '../../shell/router';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { composer, inComposer } from '../field';
import { prepararVideoComposer } from './clip';
import { pending } from './pending';
import { enviarFotoComposer } from './photos';

const picker = () => inComposer<HTMLInputElement>('input[type=file]');

export const pickMedia = () => picker().click();

/** Attaches what was chosen, pasted or dropped: the first video, or all of the photos. */
async function attachFiles(files: File[]) {
  if (!files.length) return;
  if (pending.midiaEnviando || pending.isPublishing) return avisoRapido('Aguarde a mídia terminar de carregar e processar.');
  const video = files.find(({ type }) => type.startsWith('video/'));
  await (video ? prepararVideoComposer(video) : enviarFotoComposer(files));
}

/** `onChange` runs when files arrive, and again when they are attached. */
export function startMedia(onChange: () => void) {
  const attach = (files: Iterable<File>) => {
    onChange();
    runIsolated(() => attachFiles([...files]).finally(onChange));
  };

  picker().addEventListener('change', () => {
    const files = [...(picker().files ?? [])];
    picker().value = ''; // the same file can be chosen again
    attach(files);
  });

  composer.addEventListener('paste', (event) => {
    const { files } = event.clipboardData as DataTransfer;
    // A table copied from another program comes as text and as its picture.
    if (!files.length || event.clipboardData?.getData('text/plain')) return;
    event.preventDefault();
    attach(files);
  });

  const hasFiles = (event: DragEvent) => !!state.user && !!event.dataTransfer?.types.includes('Files');
  composer.addEventListener('dragover', (event) => {
    if (!hasFiles(event)) return;
    event.preventDefault();
    composer.dataset.drop = '';
  });
  composer.addEventListener('dragleave', ({ relatedTarget }) => {
    if (!composer.contains(relatedTarget as Node | null)) delete composer.dataset.drop;
  });
  composer.addEventListener('drop', (event) => {
    delete composer.dataset.drop;
    if (!hasFiles(event)) return;
    event.preventDefault();
    attach(event.dataTransfer?.files ?? []);
  });
}
