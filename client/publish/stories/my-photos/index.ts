/*
 * Opens a sheet with the person's own photos, from which a drop or a button leads to posting. The
 * card is drawn at once from what `stories` holds, and a list that had failed to load is then
 * requested again.
 */
import { acceptDrops } from '../../../shell/dom/drops';
import { must } from '../../../shell/dom/query';
import { html } from '../../../shell/html';
import { sessionKnown } from '../../../shell/session';
import { openSheet } from '../../../shell/sheet';
import { onStoryFile, startStoryCreate } from '../create';
import { showLetterOnError } from '../pictures';
import { stories } from '../state';
import { loadStories } from '../strip';
import { atualizarMinhaFotoVovovo } from './card';
import './my-photos.css';

/** Opens the my-photos card, from which stories are posted. */
export async function openMyPhotos() {
  await sessionKnown;
  const sheet = openSheet('Minhas fotos no Vovovo', html`<div id="vovovo-minhas-fotos-card"></div>`);
  const card = must('#vovovo-minhas-fotos-card', sheet);
  // Has to follow openSheet: it looks the card up by its id and skips it when it finds none.
  atualizarMinhaFotoVovovo();
  showLetterOnError(card);
  acceptDrops(sheet, (file) => {
    sheet.close();
    return onStoryFile(file);
  });
  card.addEventListener('click', ({ target }) => {
    // Filled slots are spans, so a tap on a photo leaves the sheet open.
    if (!(target as Element).closest('button')) return;
    sheet.close();
    void startStoryCreate();
  });
  if (stories.myPhotos === 'failed') await loadStories();
}
