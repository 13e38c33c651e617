/** Widths in which the server gives a picture. */
const LARGURAS_MIDIA = [480, 840, 1080];

/** Whether an address is a picture of the media store; videos, sounds and documents have no widths. */
export const ehMidiaRedimensionavel = (src: string) =>
  src.startsWith('/media/') && !/\.(mp4|webm|mov|mp3|m4a|ogg|wav|pdf)(\?|$)/i.test(src);

/** Lets the browser take a picture in the size that the screen needs: by its `sizes`, else by how fine the screen is. */
export function ajustarImagem(image: HTMLImageElement) {
  const src = image.getAttribute('src') ?? '';
  if (!src || image.dataset.adaptada || image.classList.contains('galeria-img') || !ehMidiaRedimensionavel(src)) return;
  image.dataset.adaptada = '1';
  const declared = Number(image.getAttribute('width')) || 0;
  const widths = declared > 0 && declared <= 200 ? LARGURAS_MIDIA.slice(0, 1) : LARGURAS_MIDIA;
  const join = src.includes('?') ? '&' : '?';
  image.srcset = widths.map((width, i) => `${src}${join}w=${width} ${image.sizes ? `${width}w` : `${i + 1}x`}`).join(', ');
}

/** Gives an image that is on the page another picture, in the size that it needs. */
export function changePicture(image: HTMLImageElement, src: string) {
  if (image.getAttribute('src') === src) return;
  image.removeAttribute('srcset');
  delete image.dataset.adaptada;
  image.src = src;
  ajustarImagem(image);
}

/** The same for every picture below `root`. Runs on all markup before it enters the page, so nothing is fetched twice. */
export function adaptarImagens(root: ParentNode | null) {
  for (const image of root?.querySelectorAll<HTMLImageElement>('img:not([data-adaptada])') ?? []) ajustarImagem(image);
}

/** For what is about to leave the page for good. Chromium holds on to a picture whose `sizes` are "auto", and to its bytes. */
export function releasePictures(root: ParentNode) {
  for (const image of root.querySelectorAll('img[sizes]')) for (const name of ['src', 'srcset', 'sizes']) image.removeAttribute(name);
}
