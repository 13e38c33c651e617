import { acceptDrops } from '../../../shell/dom/drops';
import { must } from '../../../shell/dom/query';
import { field } from '../form';

const MAX_SIDE_PX = 1280;
const QUALITY = 0.85;

/** A chosen photo as a JPEG in a data address, upright and no larger than needed; null where none was chosen. */
export async function lerFoto(file: File | undefined, maxSidePx = MAX_SIDE_PX): Promise<string | null> {
  if (!file?.size) return null;
  if (!file.type.startsWith('image/')) throw new Error('Escolha um arquivo de imagem.');
  const photo = await createImageBitmap(file).catch(() => {
    throw new Error('Não foi possível ler essa imagem.');
  });
  const scale = Math.min(1, maxSidePx / Math.max(photo.width, photo.height));
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(photo.width * scale));
  canvas.height = Math.max(1, Math.round(photo.height * scale));
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('Não foi possível ler essa imagem.');
  // JPEG has no transparency: what shows nothing would become black.
  pen.fillStyle = '#fff';
  pen.fillRect(0, 0, canvas.width, canvas.height);
  pen.drawImage(photo, 0, 0, canvas.width, canvas.height);
  photo.close();
  return canvas.toDataURL('image/jpeg', QUALITY);
}

/** Lets a form's photo be chosen, dropped or pasted, and shows it. */
export function setupPhotoField(form: HTMLFormElement) {
  const input = field(form, 'foto');
  const preview = must<HTMLImageElement>('.photo img', form);

  function show() {
    URL.revokeObjectURL(preview.src);
    const photo = [...(input.files ?? [])].find(({ type }) => type.startsWith('image/'));
    preview.hidden = !photo;
    preview.src = photo ? URL.createObjectURL(photo) : '';
  }

  function take(file: File | undefined) {
    if (!file) return;
    const files = new DataTransfer();
    files.items.add(file);
    input.files = files.files;
    show();
  }

  input.addEventListener('change', show);
  form.addEventListener('reset', () => window.setTimeout(show)); // the field is emptied after the event
  acceptDrops(form, take);
  form.addEventListener('paste', ({ clipboardData }) => take(clipboardData?.files[0]));
}
