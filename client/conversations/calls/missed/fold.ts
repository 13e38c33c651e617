import { $ } from '../../../shell/dom/query';
import { redraw } from '../../../shell/dom/redraw';
import { html, type Markup } from '../../../shell/html';
import { icon } from '../../../shell/ui/icon';
import './missed.css';

/** Draws a list of calls as one row that unfolds; a redraw leaves it as the person had it. Without `content` it is hidden. */
export function drawFold(box: HTMLElement, content?: { summary: Markup; body: Markup }) {
  const wasOpen = !!$('details[open]', box);
  box.hidden = !content;
  redraw(
    box,
    html`${content && html`<details ${wasOpen && 'open'}><summary>${icon('phone', 'small')}${content.summary}${icon('chevron-down', 'small')}</summary>${content.body}</details>`}`,
  );
}
