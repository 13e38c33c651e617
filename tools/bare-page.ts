import { EventEmitter, once } from 'node:events';
import type { Browser, CDPSession } from '@playwright/test';

export interface BarePage {
  send: CDPSession['send'];
  evaluate<Value>(script: string): Promise<Value>;
  /** Resolves when the page has loaded. */
  goto(url: string): Promise<void>;
  close(): Promise<unknown>;
}

/**
 * A page that nobody listens in on. Playwright has the browser keep a copy of every answer, and the page makes the copy of a
 * picture in the middle of collecting its garbage: pauses that no reader has.
 */
export async function openBarePage(browser: Browser): Promise<BarePage> {
  const root = await browser.newBrowserCDPSession();
  const { browserContextId } = await root.send('Target.createBrowserContext');
  const { targetId } = await root.send('Target.createTarget', { url: 'about:blank', browserContextId });
  const { sessionId } = await root.send('Target.attachToTarget', { targetId });
  const replies = new EventEmitter().setMaxListeners(0); // a swipe does not wait for its answers
  root.on('Target.receivedMessageFromTarget', ({ message }) => {
    const reply = JSON.parse(message);
    replies.emit(String(reply.id ?? reply.method), reply);
  });
  let lastId = 0;
  const send: BarePage['send'] = async (method, params) => {
    const id = ++lastId;
    const sent = root.send('Target.sendMessageToTarget', { sessionId, message: JSON.stringify({ id, method, params }) });
    const [[{ result, error }]] = await Promise.all([once(replies, String(id)), sent]);
    if (error) throw new Error(`${method}: ${error.message}`);
    return result;
  };
  await send('Page.enable');
  return {
    send,
    async evaluate(expression) {
      const { result, exceptionDetails } = await send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true });
      if (exceptionDetails) throw new Error(result.description);
      return result.value;
    },
    async goto(url) {
      await Promise.all([once(replies, 'Page.loadEventFired'), send('Page.navigate', { url })]);
    },
    close: () => root.send('Target.disposeBrowserContext', { browserContextId }),
  };
}
