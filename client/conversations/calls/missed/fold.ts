import { $ } from '../../../shell/dom/query';
import { redraw } from '../../../shell/dom/redraw';
import { html, type Markup, type Value } from '../../../shell/html';
import { icon } from '../../../shell/ui/icon';
import './missed.css';

/**
 * Draws a list of calls as one row that unfolds; a redraw leaves it as the person had it. `action` stands in the folded row.
 * Without `content` the list is hidden.
 */
export function drawFold(box: HTMLElement, content?: { summary: Markup; body: Markup; action?: Value }) {
  const wasOpen = !!$('details[open]', box);
  box.hidden = !content;
  redraw(
    box,
    html`${content && html`<details ${wasOpen && 'open'}><summary>${icon('phone', 'small')}${content.summary}${icon('chevron-down', 'small')}</summary>${content.body}</details>${content.action}`}`,
  );
}
