import { showSignInHint } from '../../shell/account/guest';
import { type Draft, keepDraft } from '../../shell/device/draft';
import { wait } from '../../shell/dom/timing';
import { html, put } from '../../shell/html';
import { isUnauthorized, type RequestFailure, statusOf } from '../../shell/request';
import { icon } from '../../shell/ui/icon';
import { type QueuedText, queueOf } from './queue';
import { type ChatKind, chatBarraResposta, chatLimparResposta, chatResposta } from './replies';

interface OutboxOptions {
  kind: ChatKind;
  field: HTMLTextAreaElement;
  /** Holds the bubbles of unconfirmed texts, under the messages. */
  box: HTMLElement;
  post(chatId: number, text: QueuedText, options: { key: string; timeoutMs: number }): Promise<unknown>;
  onSent(): unknown;
  /** A text was refused, or has failed several times. */
  onError(error: unknown): unknown;
}

export type Outbox = ReturnType<typeof createOutbox>;

const SEND_TIMEOUT_MS = 15_000;
/** Short at first: most interruptions are. */
const RETRY_DELAYS_MS = [200, 300, 400, 600, 800, 1000];
const LONG_RETRY_DELAY_MS = 3000;

/**
 * The server has read the request and declined it: a retry would change nothing. Without a status the browser has gone over to
 * another account, and what is queued waits for its own.
 */
export const isRefusal = (error: unknown): error is RequestFailure => !!statusOf(error) && statusOf(error) < 500;

export const sendingBubble = (text: string) =>
  html`<div class="bubble mine"><span class="text">${text}</span><span class="when" role="img" aria-label="Enviando">${icon('clock')}</span></div>`;

/**
 * Drafts and sending for one kind of chat. Each chat keeps its own draft; sent texts go out in order, are retried, and return
 * to the field when they cannot be delivered.
 */
export function createOutbox({ kind, field, box, post, onSent, onError }: OutboxOptions) {
  /** The chat on screen; 0 for none. */
  let openId = 0;
  let draft: Draft | undefined;
  /** Texts that the server has confirmed and that no poll has drawn yet. */
  let confirmed: QueuedText[] = [];

  const draftName = (chatId: number) => `${kind}-${chatId}`;

  function draw() {
    const texts = [...confirmed, ...(openId ? queueOf(kind, openId).all() : [])];
    box.hidden = !texts.length;
    put(box, html`${texts.map(({ body }) => sendingBubble(body))}`);
    box.scrollTop = box.scrollHeight;
  }

  /** Binds the field to a chat's draft until `signal` aborts. Its queue goes on being sent after that. */
  function open(chatId: number, signal: AbortSignal) {
    openId = chatId;
    draft = keepDraft(field, draftName(chatId));
    signal.addEventListener('abort', close);
    draw();
    void flush(chatId);
  }

  function close() {
    openId = 0;
    draft = undefined;
    confirmed = [];
    field.oninput = null;
    field.value = '';
    draw();
  }

  /** Queues the field's text and empties the field. */
  function send(identity?: object) {
    const body = field.value.trim();
    if (!body || !draft) return;
    const restored = draft.rest as QueuedText | undefined;
    const key = restored?.body === body ? restored.key : crypto.randomUUID(); // a restored text may have arrived after all
    queueOf(kind, openId).add({ key, body, reply: chatResposta[kind], identity });
    draft.drop();
    chatLimparResposta(kind);
    draw();
    void flush(openId);
  }

  /** Sends a chat's queue in order: each text waits for the answer to the one before. */
  function flush(chatId: number) {
    const queue = queueOf(kind, chatId);
    return queue.withLock(async () => {
      let retries = 0;
      for (let [text] = queue.all(); text; [text] = queue.all()) {
        try {
          await post(chatId, text, { key: text.key, timeoutMs: SEND_TIMEOUT_MS });
          if (chatId === openId && queue.has(text.key)) confirmed.push(text); // else a poll has drawn it already
          queue.remove([text.key]);
          retries = 0;
          void onSent();
        } catch (error) {
          if (!queue.has(text.key)) continue; // a poll has drawn it, or the account has left the device
          if (isUnauthorized(error)) {
            restoreToDraft(chatId, queue.all());
            return void showSignInHint();
          }
          const fitsField = chatId === openId && !field.value && queue.all().length === 1;
          const isTooFast = statusOf(error) === 429; // of what waited on a phone, the rest goes out a moment later
          if ((isRefusal(error) && !isTooFast) || (fitsField && retries >= RETRY_DELAYS_MS.length)) {
            restoreToDraft(chatId, [text]);
            onError(error);
            retries = 0;
            continue;
          }
          if (retries === RETRY_DELAYS_MS.length) onError(error);
          const delayMs = RETRY_DELAYS_MS[retries++] ?? LONG_RETRY_DELAY_MS;
          await wait(isTooFast ? LONG_RETRY_DELAY_MS : delayMs);
        }
      }
      draw();
    });
  }

  /** Moves undelivered texts from the queue to the end of their chat's draft. */
  function restoreToDraft(chatId: number, texts: QueuedText[]) {
    queueOf(kind, chatId).remove(texts.map(({ key }) => key));
    const openDraft = chatId === openId && draft;
    const target = openDraft ? field : document.createElement('textarea');
    const targetDraft = openDraft || keepDraft(target, draftName(chatId));
    target.value = [target.value, ...texts.map(({ body }) => body)].filter(Boolean).join('\n');
    targetDraft.keep(texts[0]);
    if (!openDraft) return;
    chatResposta[kind] ??= texts[0]?.reply ?? null;
    chatBarraResposta(kind);
    field.dispatchEvent(new Event('input', { bubbles: true }));
    draw();
  }

  /** The messages with these idempotency keys are on screen: they are delivered, even if the answer was lost. */
  function markDelivered(keys: string[]) {
    queueOf(kind, openId).remove(keys);
    confirmed = confirmed.filter(({ key }) => !keys.includes(key));
    const restored = draft?.rest as QueuedText | undefined;
    if (restored && keys.includes(restored.key) && field.value === restored.body) draft?.drop();
    draw();
  }

  return { open, send, flush, markDelivered };
}
