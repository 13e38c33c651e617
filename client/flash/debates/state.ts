import type { DebateSide, FlashDebate } from '../records';

/** What the parts of an open room share. */
export const sala = {
  /** The open room's debate, as last read; none while the list shows. */
  debateAtual: undefined as FlashDebate | undefined,
  /** The side on which the person debates. */
  debateMySide: undefined as DebateSide | undefined,
  /** Their own camera and microphone, while they debate and have allowed them. */
  debateLocalStream: undefined as MediaStream | undefined,
  /** Aborted when the room is left. */
  signal: AbortSignal.abort() as AbortSignal,
};

export const roomPath = (step = '') => `/api/flash-debates/${encodeURIComponent(sala.debateAtual?.code ?? '')}${step}`;
