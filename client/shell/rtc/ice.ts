import { PUBLIC_STUN } from '../../../common/ice';
import { get } from '../request';

/** Said before anything begins for which people have to hear each other, where `canConnect` is false. */
export const NO_WEBRTC = 'Este navegador não faz chamadas. Abra a Voralê em outro, como o Chrome, o Safari ou o Firefox.';

/** Whether the browser has peer connections: some small ones do not, and some people switch them off. */
export const canConnect = () => 'RTCPeerConnection' in window;

export interface IceConfig {
  iceServers: RTCIceServer[];
}

/** What every new peer connection is created with. */
export const ICE: IceConfig = { iceServers: [{ urls: PUBLIC_STUN }] };

/** A connection waits for the list, so a slow answer must not hold it up for long. */
const ICE_TIMEOUT_MS = 3000;

/** Refreshes the list of STUN and TURN servers, whose credentials expire. Without a good answer the last list stays. */
export async function carregarIce() {
  const reply = await get<IceConfig>('/api/radio/ice', { timeoutMs: ICE_TIMEOUT_MS }).catch(() => null);
  if (reply?.iceServers?.length) ICE.iceServers = reply.iceServers;
}
