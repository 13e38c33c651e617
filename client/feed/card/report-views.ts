import { wait, whenIdle } from '../../shell/dom/timing';
import { post } from '../../shell/request';

type Views = Partial<Record<number, number>>;

/** Somebody who scrolls passes a few cards meanwhile. */
const COLLECT_MS = 1000;

/**
 * Gives a function that reports a thing as seen, and resolves with its new number of views; with none if the report was lost.
 * What is seen within a moment goes out as one request: a popular post has fifty comments, and each request is a write.
 */
export function viewReporter(path: string) {
  let ids = new Set<number>();
  let report: Promise<Views> | undefined;

  async function send() {
    await wait(COLLECT_MS);
    await whenIdle();
    const body = { ids: [...ids] };
    ids = new Set();
    report = undefined;
    return (await post<{ views?: Views }>(path, body, { key: crypto.randomUUID() })).views ?? {};
  }

  return async (id: number) => {
    ids.add(id);
    report ??= send().catch((): Views => ({})); // the counter keeps its number
    return (await report)[id];
  };
}
