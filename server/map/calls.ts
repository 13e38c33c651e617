export type MapOperation = 'geocoding' | 'reverse' | 'route';

/** What was asked since the last time that `usage.ts` wrote it down. */
export const pendingCalls = new Map<MapOperation, number>();

/** Only adds one in memory: prices ask for ways in the middle of a transaction, and searches with each letter. */
export const countMapCall = (operation: MapOperation) => pendingCalls.set(operation, (pendingCalls.get(operation) ?? 0) + 1);
