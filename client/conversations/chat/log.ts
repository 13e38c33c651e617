import { onDialogToggle } from '../../shell/dom/dialogs';
import { add, element, html, type Markup, put } from '../../shell/html';
import { emptyBlock } from '../../shell/ui/list';
import { missingBlock, retryBlock, type WayOut } from '../../shell/ui/retry';

/** A poll that takes longer fails, so that it does not hold up the next one. */
export const POLL_TIMEOUT_MS = 8000;

/** Older messages are fetched this far before the reader reaches the top. */
const NEAR_TOP_PX = 400;

/** What lies above the messages shown. */
interface History {
  /** Leads to the next page; null at the very first message. */
  cursor: string | null;
  load: (cursor: string) => Promise<{ markup: Markup; nextCursor: string | null }>;
  decorate?: (box: HTMLElement) => void;
}

/** The scrolling box of a chat, newest message last. It follows new messages only while the reader is within `nearEndPx` of the end. */
export function createLog(box: HTMLElement, nearEndPx: number) {
  let atEnd = true;
  let history: History | undefined;
  const isNearEnd = () => box.scrollHeight - box.scrollTop - box.clientHeight < nearEndPx;

  function scrollToEnd() {
    box.scrollTop = box.scrollHeight;
    atEnd = true;
  }

  async function loadOlder() {
    const { cursor, load, decorate } = history ?? {};
    if (!history || !cursor || !load) return;
    const shown = history;
    shown.cursor = null; // one request at a time
    const page = await load(cursor).catch(() => undefined);
    shown.cursor = page ? page.nextCursor : cursor; // after a failure the next scroll tries again
    if (page && shown === history) prepend(page.markup, decorate);
  }

  const onScroll = () => {
    atEnd = isNearEnd();
    if (box.scrollTop < NEAR_TOP_PX) void loadOlder();
  };
  box.addEventListener('scroll', onScroll, { passive: true });
  // The keyboard or a growing field shrinks the box: the last message stays in sight.
  new ResizeObserver(() => atEnd && scrollToEnd()).observe(box);

  let silence = 0;
  /** Screen readers announce new messages, not the history. */
  function withoutAnnouncing(change?: () => void) {
    box.ariaLive = 'off';
    change?.();
    window.clearTimeout(silence);
    silence = window.setTimeout(() => (box.ariaLive = 'polite'), 1000);
  }
  // A call or a sheet hides the page from them: afterwards all of it would count as new.
  onDialogToggle(() => withoutAnnouncing());

  /** `decorate` may add to the content before the box scrolls. */
  const replace = (content: Markup, decorate?: (box: HTMLElement) => void) =>
    withoutAnnouncing(() => {
      history = undefined;
      put(box, content);
      decorate?.(box);
      scrollToEnd();
    });

  /** The other messages keep their place on screen. */
  const prepend = (messages: Markup, decorate?: (box: HTMLElement) => void) =>
    withoutAnnouncing(() => {
      const below = box.scrollHeight - box.scrollTop;
      box.prepend(...element(html`<div>${messages}</div>`).children);
      decorate?.(box);
      box.scrollTop = box.scrollHeight - below;
    });

  return {
    scrollToEnd,
    replace,
    showLoading: (text: string) => box.textContent === text || replace(html`<p class="loading">${text}</p>`),
    /** One line in place of the messages. */
    showStatus: (text: string) => box.textContent === text || replace(emptyBlock(text)),
    /** Each poll finds it missing again: the focus stays on the way out. */
    showMissing: (text: string, wayOut: WayOut) => box.textContent?.startsWith(text) || box.replaceChildren(missingBlock(text, wayOut)),
    showFailure: (text: string, retry: () => unknown) => box.querySelector('.retry') || box.replaceChildren(retryBlock(text, retry)),
    append(messages: Markup, decorate?: (box: HTMLElement) => void) {
      const follow = box.clientHeight ? isNearEnd() : atEnd; // a hidden box has no scroll position
      add(box, messages);
      decorate?.(box);
      if (follow) scrollToEnd();
    },
    /** From now on older messages appear above as the reader scrolls up, until the box is filled anew. */
    continueAbove(above: History) {
      history = above;
    },
  };
}
