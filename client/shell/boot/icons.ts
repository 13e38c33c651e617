import { ownMarkup, put } from '../html';
import { carimboBuild } from './modules';

/** The page brings the icons of its first screen; all the others come once that screen stands. */
export async function loadIcons() {
  const sprite = document.querySelector('.sprite');
  const file = await fetch(`/icons.svg?v=${carimboBuild()}`).then((reply) => (reply.ok ? reply.text() : ''));
  if (sprite && file) put(sprite, ownMarkup(file));
}
