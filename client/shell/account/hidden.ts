import { runIsolated } from '../router';

const listeners: ((sub: string) => unknown)[] = [];

/** Called with somebody whom the member has just blocked or muted, for what goes on showing them. */
export const onHidden = (listener: (sub: string) => unknown) => void listeners.push(listener);

export function announceHidden(sub: string) {
  for (const listener of listeners) runIsolated(() => listener(sub));
}
