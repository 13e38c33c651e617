import { post } from '../../shell/request';
import { appearsOnline } from '../../shell/session';
import { state } from '../../shell/state';

/** Reports that this person has the app open, unless they chose to appear offline. */
export async function sendHeartbeat() {
  if (!appearsOnline()) return;
  // A lost one does no harm: the next follows within a minute.
  await post('/api/presence/heartbeat', { city: state.city }).catch(() => {});
}
