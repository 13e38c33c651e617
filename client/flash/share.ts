import { excerpt } from '../../common/text';
import { openShareSheet } from '../feed';
import { html } from '../shell/html';
import { avatar } from '../shell/ui/avatar';
import { authorName, captionOf } from './card';
import type { FlashClip } from './records';

/** Opens the share sheet for a clip. */
export async function abrirCompartilharFlash(clip: FlashClip) {
  if (!clip.id) return;
  const caption = captionOf(clip);
  const quote = excerpt(caption, 120);
  await openShareSheet({
    title: 'Compartilhar Rivir',
    postId: clip.id,
    url: `${location.origin}/flash?v=${clip.id}`,
    message: 'Olha este Rivir na Voralê',
    networkText: quote ? `${quote} — ${clip.author_name || 'Voralê'}` : 'Veja este Rivir na Voralê',
    preview: html`
      <p class="row">${avatar(clip.author_name, clip.author_picture, { size: 'small' })}<b class="grow name cut"><bdi>${authorName(clip)}</bdi></b></p>
      ${caption && html`<p class="post-text">${excerpt(caption, 140)}</p>`}`,
  });
}
