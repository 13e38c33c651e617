/** Records that "Atender" was tapped on a call's notification, for the page that this opens. */
const MARKS_CACHE = 'vorale-atender';
const MARK_LIFETIME_MS = 60_000;

const addressOf = (call: number | string) => `/${encodeURIComponent(call)}`;

export async function markAnswered(call: number | string) {
  const marks = await caches.open(MARKS_CACHE);
  await marks.put(addressOf(call), new Response(String(Date.now())));
}

/** Whether that happened just now. Anybody can send a link that asks for an answer; nobody but the worker leaves a mark. */
export async function wasAnswered(call: number | string) {
  const marks = await caches.open(MARKS_CACHE);
  const mark = await marks.match(addressOf(call));
  await marks.delete(addressOf(call));
  return !!mark && Number(await mark.text()) > Date.now() - MARK_LIFETIME_MS;
}
