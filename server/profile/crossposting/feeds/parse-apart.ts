import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import type { parseFeed } from 'feedsmith';
import { Refusal } from '../../../core/errors';

/** A feed takes some milliseconds. One whose tags never close takes minutes, and would stop everybody. */
const TIMEOUT_MS = 3000;
/** Far more than a feed brings at once; some hold everything that their site ever published. */
const MAX_ITEMS = 200;

/** Text, so that it runs wherever the server does: from its sources, or as one file. The clock starts when the package is there. */
const THREAD = `
  const { parentPort, workerData } = require('node:worker_threads');
  import(workerData).then(({ parseFeed }) => {
    parentPort.once('message', (text) => {
      let parsed;
      try { parsed = parseFeed(text, { maxItems: ${MAX_ITEMS} }); } catch {}
      parentPort.postMessage(parsed);
    });
    parentPort.postMessage('ready');
  });`;

export class EndlessDocument extends Refusal {
  constructor() {
    super(422, 'Não conseguimos ler esse feed: ele é confuso demais. Quando o site arrumar, sincronize de novo.');
  }
}

export type Parsed = ReturnType<typeof parseFeed>;

let last: Promise<unknown> = Promise.resolve();

/** Reads an outside document in a thread of its own, one after the other; nothing when it is no feed. */
export function parseApart(text: string): Promise<Parsed | undefined> {
  const result = last.then(() => parse(text));
  last = result.catch(() => {});
  return result;
}

async function parse(text: string): Promise<Parsed | undefined> {
  const thread = new Worker(THREAD, {
    eval: true,
    execArgv: [],
    workerData: import.meta.resolve('feedsmith'),
    resourceLimits: { maxOldGenerationSizeMb: 256 },
  });
  try {
    await once(thread, 'message');
    thread.postMessage(text);
    const [parsed] = await once(thread, 'message', { signal: AbortSignal.timeout(TIMEOUT_MS) });
    return parsed;
  } catch (error) {
    console.warn('Um feed não foi lido:', (error as Error).message);
    throw new EndlessDocument();
  } finally {
    await thread.terminate();
  }
}
