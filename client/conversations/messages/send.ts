import { placeOf } from '../../shell/draft';
import { showSignInHint } from '../../shell/guest';
import { api, RequestFailure } from '../../shell/request';
import { state } from '../../shell/state';
import { chatLimparResposta, chatResposta } from '../replies';
import { prToast } from '../words';
import { emptyField, field, takeBack } from './field';
import { confirmText, drawOutbox, dropWaiting, keepWaiting, type Waiting, waitingIn } from './outbox';
import { dm } from './state';
import { pollDmMessages, scrollToEnd } from './talk';

/** Sends what stands in the field. The field is free at once; the text waits its turn and shows when the server has it. */
export function prEnviarTexto() {
  const body = field.value.trim();
  if (!body || !dm.convId) return;
  if (!state.user) return void showSignInHint();
  keepWaiting(dm.convId, { key: emptyField(body), body, reply: chatResposta.dm });
  chatLimparResposta('dm');
  scrollToEnd();
  void sendWaiting(dm.convId);
}

/** How long an answer may take before the same is sent again, in milliseconds. */
const PATIENCE = 15_000;
/** Pauses between the first tries: a line that only stumbles is soon back. */
const PAUSES = [200, 300, 400, 600, 800, 1000];
const LONG_PAUSE = 3000;

/**
 * One write of a conversation after the other, in all tabs of this browser: what was written first arrives first, and each
 * waits for the answer to the last.
 */
export const inTurn = <T>(conversation: number, write: () => Promise<T>) =>
  navigator.locks.request(placeOf(`envio.${conversation}`), write) as Promise<T>;

export const postMessage = (conversation: number, message: object, key: string) =>
  api<{ id?: number }>(`/api/conversations/${conversation}/messages`, {
    method: 'POST',
    body: JSON.stringify(message),
    key,
    signal: AbortSignal.timeout(PATIENCE),
  });

/** The server has read it and says no: trying again would change nothing. */
export const isRefusal = (error: unknown) => error instanceof RequestFailure && error.status < 500;

const wait = (ms: number) => new Promise((resolve) => window.setTimeout(resolve, ms));

/** Sends all texts that wait in a conversation. */
export const sendWaiting = (conversation: number) =>
  inTurn(conversation, async () => {
    let tries = 0;
    for (let [text] = waitingIn(conversation); text; [text] = waitingIn(conversation)) {
      try {
        const reply = await postMessage(conversation, { body: text.body, kind: 'text', replyTo: text.reply?.id ?? 0 }, text.key);
        if (reply.unauthorized) {
          giveUp(conversation, waitingIn(conversation));
          return void showSignInHint();
        }
        confirmText(conversation, text);
        tries = 0;
        void pollDmMessages();
      } catch (error) {
        const all = waitingIn(conversation);
        const free = all.length === 1 && conversation === dm.convId && !field.value;
        if (isRefusal(error) || (free && tries >= PAUSES.length)) return giveUp(conversation, all);
        if (tries === PAUSES.length) prToast(NOT_NOW);
        await wait(PAUSES[tries++] ?? LONG_PAUSE);
      }
    }
    drawOutbox();
  });

const NOT_NOW = 'Não deu para enviar agora.';

/** The texts go back to the field: nothing that somebody wrote is lost. */
function giveUp(conversation: number, texts: Waiting[]) {
  dropWaiting(conversation, texts);
  takeBack(conversation, texts);
  prToast(NOT_NOW);
}
