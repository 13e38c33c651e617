import { showSignInHint } from '../../shell/account/guest';
import { accountKey, type Draft, keepDraft } from '../../shell/device/draft';
import { wait } from '../../shell/dom/timing';
import { html, type Markup, put } from '../../shell/html';
import { RequestFailure } from '../../shell/request';
import { icon } from '../../shell/ui/icon';
import { type Chat, chatBarraResposta, chatLimparResposta, chatResposta } from './replies';

/** A text on its way. It is kept on the device until the server has answered, so a reload loses nothing. */
export interface Waiting {
  /** Names the write: sent again after a lost answer, it has no second effect. */
  key: string;
  body: string;
  reply: (typeof chatResposta)[Chat];
  /** What else goes along, such as the nickname that somebody had when writing it. */
  as?: object;
}

interface Options {
  kind: Chat;
  field: HTMLTextAreaElement;
  /** Where texts on their way stand, under the messages. */
  box: HTMLElement;
  /** Brings a text to the server. */
  post(chat: number, text: Waiting, options: { key: string; signal: AbortSignal }): Promise<{ unauthorized?: true }>;
  /** The server has one more: it can be asked for. */
  sent(): unknown;
  /** Says why a text came back to the field. */
  explain(error: unknown): unknown;
}

/** How long an answer may take before the same is sent again, in milliseconds. */
const PATIENCE = 15_000;
/** Pauses between the first tries: a line that only stumbles is soon back. */
const PAUSES = [200, 300, 400, 600, 800, 1000];
const LONG_PAUSE = 3000;

/** The server has read it and says no: trying again would change nothing. */
export const isRefusal = (error: unknown) => error instanceof RequestFailure && error.status < 500;

let last = 0;

/**
 * What somebody writes in one kind of chat, from the first letter to its place among the messages. Each chat keeps its own
 * unsent text; what is sent goes out one after the other and comes back to the field when it cannot.
 */
export function openOutbox({ kind, field, box, post, sent, explain }: Options) {
  /** The chat on screen, if any. */
  let shown = 0;
  let draft: Draft | undefined;
  /** Texts that have arrived and are not among the messages on screen yet. */
  let arriving: Waiting[] = [];

  const draftOf = (chat: number) => `${kind}-${chat}`;
  const queueOf = (chat: number) => accountKey(`envio.${kind}-${chat}`);
  const placesOf = (chat: number) =>
    Object.keys(localStorage)
      .filter((place) => place.startsWith(`${queueOf(chat)}.`))
      .sort();

  /** What the server has not confirmed, in the order in which it was written. */
  const waitingIn = (chat: number): Waiting[] => placesOf(chat).map((place) => JSON.parse(localStorage.getItem(place) ?? 'null'));

  function forget(chat: number, key: string) {
    for (const place of placesOf(chat)) if (localStorage.getItem(place)?.includes(key)) localStorage.removeItem(place);
  }

  function draw() {
    const texts = [...arriving, ...(shown ? waitingIn(shown) : [])];
    box.hidden = !texts.length;
    put(box, html`${texts.map(({ body }) => onItsWay(html`<span class="text">${body}</span>`))}`);
    box.scrollTop = box.scrollHeight;
  }

  /** Gives the field what was written in this chat and not sent, and goes on with what waits. */
  function open(chat: number) {
    shown = chat;
    arriving = [];
    draft = keepDraft(field, draftOf(chat));
    draw();
    void sendWaiting(chat);
  }

  /** No chat is on screen; what was sent goes on its way. */
  function close() {
    shown = 0;
    draft = undefined;
    field.oninput = null;
    field.value = '';
  }

  /** Sends what stands in the field. The field is free at once; the text waits its turn. */
  function send(as?: object) {
    const body = field.value.trim();
    if (!body || !shown || !draft) return;
    const before = draft.rest as Waiting | undefined;
    const key = before?.body === body ? before.key : crypto.randomUUID(); // a text that came back keeps its name
    last = Math.max(Date.now(), last + 1); // two in one moment keep their order
    localStorage.setItem(`${queueOf(shown)}.${last}`, JSON.stringify({ key, body, reply: chatResposta[kind], as } satisfies Waiting));
    draft.drop();
    chatLimparResposta(kind);
    draw();
    void sendWaiting(shown);
  }

  /** One write of a chat after the other, in all tabs of this browser: each waits for the answer to the last. */
  const inTurn = <T>(chat: number, write: () => Promise<T>) => navigator.locks.request(queueOf(chat), write) as Promise<T>;

  /** Sends all that waits in a chat: what was written first arrives first. */
  const sendWaiting = (chat: number) =>
    inTurn(chat, async () => {
      let tries = 0;
      for (let [text] = waitingIn(chat); text; [text] = waitingIn(chat)) {
        try {
          const reply = await post(chat, text, { key: text.key, signal: AbortSignal.timeout(PATIENCE) });
          if (reply.unauthorized) {
            takeBack(chat, waitingIn(chat));
            return void showSignInHint();
          }
          const drawn = !waitingIn(chat).some(({ key }) => key === text.key); // it came back with the messages before the answer did
          if (chat === shown && !drawn) arriving.push(text);
          forget(chat, text.key);
          tries = 0;
          void sent();
        } catch (error) {
          const alone = chat === shown && !field.value && waitingIn(chat).length === 1;
          if (isRefusal(error) || (alone && tries >= PAUSES.length)) {
            takeBack(chat, [text]);
            explain(error);
            tries = 0;
            continue;
          }
          if (tries === PAUSES.length) explain(error);
          await wait(PAUSES[tries++] ?? LONG_PAUSE);
        }
      }
      draw();
    });

  /** Puts texts that were not sent back to where they were written, after what came back before them. */
  function takeBack(chat: number, texts: Waiting[]) {
    for (const { key } of texts) forget(chat, key);
    const here = chat === shown && draft;
    const place = here ? field : document.createElement('textarea');
    const kept = here || keepDraft(place, draftOf(chat));
    place.value = [place.value, ...texts.map(({ body }) => body)].filter(Boolean).join('\n');
    kept.keep(texts[0]);
    if (!here) return;
    chatResposta[kind] ??= texts[0]?.reply ?? null;
    chatBarraResposta(kind);
    field.dispatchEvent(new Event('input', { bubbles: true }));
    draw();
  }

  /** These are drawn among the messages: they are on their way no more, even if the answer was lost. */
  function noteDrawn(keys: string[]) {
    for (const key of keys) if (key) forget(shown, key);
    arriving = arriving.filter(({ key }) => !keys.includes(key));
    const back = draft?.rest as Waiting | undefined;
    if (back && keys.includes(back.key) && field.value === back.body) draft?.drop(); // it came back and had arrived after all
    draw();
  }

  return { open, close, send, sendWaiting, inTurn, noteDrawn };
}

const onItsWay = (content: Markup) =>
  html`<div class="bubble mine">${content}<span class="when" role="img" aria-label="Enviando">${icon('clock')}</span></div>`;
