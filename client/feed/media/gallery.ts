import { $ } from '../../shell/helpers';
import { element, html } from '../../shell/html';
import { icon } from '../../shell/icon';
import { openLayer } from '../../shell/layers';
import { ehMidiaRedimensionavel } from '../../shell/pictures';
import './gallery.css';

/** Opens the photos around the one that was tapped. */
export function openFrom(photo: HTMLElement) {
  const list = photo.closest<HTMLElement>('[data-fotos]')?.dataset.fotos ?? '';
  abrirGaleria(list.split('|').filter(Boolean), Number(photo.dataset.indice));
}

let current: HTMLDialogElement | undefined;

/** Shows photos whole, over the page, beginning with one of them. */
export function abrirGaleria(photos: string[], indice = 0) {
  if (!photos.length) return;
  current?.close();
  const several = photos.length > 1;
  const gallery = element<HTMLDialogElement>(html`
    <dialog class="gallery" aria-label="Fotos">
      <p class="counter" aria-live="polite"></p>
      <button class="icon-btn" value="close" aria-label="Fechar">${icon('x')}</button>
      <img class="galeria-img" alt="">
      ${several && html`<button class="icon-btn" value="-1" aria-label="Foto anterior">${icon('chevron-left')}</button>`}
      ${several && html`<button class="icon-btn" value="1" aria-label="Próxima foto">${icon('chevron-right')}</button>`}
    </dialog>`);
  current = gallery;
  const picture = $<HTMLImageElement>('img', gallery) as HTMLImageElement;

  let at = Math.min(Math.max(Math.trunc(indice) || 0, 0), photos.length - 1);
  const show = (step = 0) => {
    at = (at + step + photos.length) % photos.length;
    const photo = photos[at] as string;
    picture.src = ehMidiaRedimensionavel(photo) ? `${photo.split('?')[0]}?w=1600` : photo;
    picture.alt = `Foto ${at + 1} de ${photos.length}`;
    ($('.counter', gallery) as HTMLElement).textContent = `${at + 1} de ${photos.length}`;
  };

  gallery.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest('button');
    if (target === gallery || button?.value === 'close') gallery.close();
    else if (button) show(Number(button.value));
  });
  gallery.addEventListener('keydown', ({ key }) => {
    if (several && key === 'ArrowLeft') show(-1);
    if (several && key === 'ArrowRight') show(1);
  });
  let start = 0;
  gallery.addEventListener('touchstart', ({ touches }) => (start = touches.length === 1 ? (touches[0]?.clientX ?? 0) : Number.NaN));
  gallery.addEventListener('touchend', ({ changedTouches }) => {
    const moved = (changedTouches[0]?.clientX ?? 0) - start;
    if (several && Math.abs(moved) > 48) show(moved < 0 ? 1 : -1);
  });

  show();
  document.body.append(gallery);
  gallery.showModal();
  const closed = openLayer(() => gallery.close());
  gallery.addEventListener('close', () => {
    closed();
    gallery.remove();
  });
}
