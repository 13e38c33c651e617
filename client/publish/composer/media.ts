import { runIsolated } from '../../shell/router';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { composer, part } from '../field';
import { prepararVideoComposer } from './clip';
import { pending } from './pending';
import { enviarFotoComposer } from './photos';

const picker = () => part<HTMLInputElement>('input[type=file]');

export const pickMedia = () => picker().click();

/** Takes what somebody chose, pasted or dropped: the first video, or all of the photos. */
async function takeMedia(files: File[]) {
  if (!files.length) return;
  if (pending.midiaEnviando || pending.publicando) return avisoRapido('Aguarde a mídia terminar de carregar e processar.');
  const video = files.find(({ type }) => type.startsWith('video/'));
  await (video ? prepararVideoComposer(video) : enviarFotoComposer(files));
}

/** `taken` runs when something was brought and again when it is attached. */
export function startMedia(taken: () => void) {
  const take = (files: Iterable<File>) => {
    taken();
    runIsolated(() => takeMedia([...files]).finally(taken));
  };

  picker().addEventListener('change', () => {
    const files = [...(picker().files ?? [])];
    picker().value = ''; // the same file can be chosen again
    take(files);
  });

  composer.addEventListener('paste', (event) => {
    const { files } = event.clipboardData as DataTransfer;
    // A table copied from another program comes as text and as its picture.
    if (!files.length || event.clipboardData?.getData('text/plain')) return;
    event.preventDefault();
    take(files);
  });

  const brings = (event: DragEvent) => !!state.user && !!event.dataTransfer?.types.includes('Files');
  composer.addEventListener('dragover', (event) => {
    if (!brings(event)) return;
    event.preventDefault();
    composer.dataset.drop = '';
  });
  composer.addEventListener('dragleave', ({ relatedTarget }) => {
    if (!composer.contains(relatedTarget as Node | null)) delete composer.dataset.drop;
  });
  composer.addEventListener('drop', (event) => {
    delete composer.dataset.drop;
    if (!brings(event)) return;
    event.preventDefault();
    take(event.dataTransfer?.files ?? []);
  });
}
