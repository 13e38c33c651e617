/*
 * Shows the person's own photos in a sheet and leads from there to posting. The dialog and its
 * listeners are made once, and openMyPhotos attaches, redraws and shows that same element again. A
 * drop or a button closes the sheet before anything else opens.
 */
import { must } from '../../shell/dom/query';
import { element, html } from '../../shell/html';
import { sessionKnown } from '../../shell/session';
import { showSheet } from '../../shell/sheet';
import { icon } from '../../shell/ui/icon';
import { onStoryFile, startStoryCreate } from './create';
import { atualizarMinhaFotoVovovo } from './my-photos-card';
import { acceptDrops, showLetterOnError } from './pictures';
import { stories } from './state';
import { loadStories } from './strip';
import './my-photos.css';

const sheet = element<HTMLDialogElement>(html`
  <dialog class="sheet" id="my-photos" closedby="any" aria-labelledby="my-photos-title">
    <div class="sheet-head"><h2 id="my-photos-title">Minhas fotos no Vovovo</h2><button class="icon-btn" aria-label="Fechar">${icon('x')}</button></div>
    <div id="vovovo-minhas-fotos-card"></div>
  </dialog>`);

/** Opens the my-photos card, from which stories are posted. */
export async function openMyPhotos() {
  await sessionKnown;
  if (!stories.myPhotos) await loadStories();
  // Asked after both waits, because another call may have opened the sheet in the meantime.
  if (sheet.open) return;
  document.body.append(sheet);
  atualizarMinhaFotoVovovo();
  showSheet(sheet);
}

showLetterOnError(sheet);
acceptDrops(sheet, (file) => {
  sheet.close();
  return onStoryFile(file);
});
sheet.addEventListener('click', ({ target }) => {
  const button = (target as Element).closest('button');
  if (!button) return;
  sheet.close();
  // The button in the sheet's head just closes it; those inside the card go on to the choice of a
  // source.
  if (must('#vovovo-minhas-fotos-card', sheet).contains(button)) void startStoryCreate();
});
