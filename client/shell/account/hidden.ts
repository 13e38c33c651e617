import { post } from '../request';
import { runIsolated } from '../router';
import { avisoRapido } from '../toast';

const listeners: ((sub: string) => unknown)[] = [];

/** Called with somebody whom the member has just blocked or muted, for what goes on showing them. */
export const onHidden = (listener: (sub: string) => unknown) => void listeners.push(listener);

export function announceHidden(sub: string) {
  for (const listener of listeners) runIsolated(() => listener(sub));
}

export async function mutePerson(sub: string) {
  await post(`/api/users/${encodeURIComponent(sub)}/mute`, { muted: true });
  announceHidden(sub);
  avisoRapido('Pessoa silenciada. Para voltar a ver, abra Configurações.');
}
