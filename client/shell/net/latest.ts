/**
 * For requests of which only the newest counts. Each call of the returned function aborts the signal that it gave before, and
 * gives a new one, which also ends with `parent`:
 *
 *     const nextSearch = latest();
 *     const found = await get<Found>(`/api/search?q=${words}`, { signal: nextSearch(route.signal) });
 */
export function latest() {
  let current: AbortController | undefined;
  return (parent?: AbortSignal) => {
    current?.abort();
    current = new AbortController();
    return parent ? AbortSignal.any([current.signal, parent]) : current.signal;
  };
}
