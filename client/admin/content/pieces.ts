import { shorten } from '../../../common/text';
import { html, type Value } from '../../shell/html';
import { data } from '../frame/format';
import './content.css';

const EXCERPT_LENGTH = 70;

/** A title with what is said about it, cut short. */
export const titled = (title: string, about: string, length = EXCERPT_LENGTH): Value =>
  html`<b><bdi>${title}</bdi></b><span class="meta">${shorten(about, length)}</span>`;

/** Folds a form away once what it said is in the list above it. */
export function foldAway(form: HTMLFormElement) {
  const fold = form.closest('details');
  if (fold) fold.open = false;
  fold?.querySelector('summary')?.focus();
}

export const period = ({ starts_at, ends_at }: { starts_at: number; ends_at: number }) => `${data(starts_at)} → ${data(ends_at)}`;
