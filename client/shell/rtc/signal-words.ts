import type { PeerSignal } from './peer-link';

/** A request that hangs in a cut must not hold up the next one. */
export const SIGNAL_TIMEOUT_MS = 8000;

/** A link's signals, in the words of the servers that pass on those of calls and of the radio. */
export const STEP_OF_SIGNAL = { offer: 'oferta', answer: 'resposta', candidate: 'ice' } as const;
const SIGNAL_OF_STEP = { oferta: 'offer', resposta: 'answer', ice: 'candidate' } as const;

export const peerSignalOf = ({ tipo, dados }: { tipo: keyof typeof SIGNAL_OF_STEP; dados: PeerSignal['data'] }): PeerSignal => ({
  type: SIGNAL_OF_STEP[tipo],
  data: dados,
});
