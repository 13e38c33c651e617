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
