import type { DebateSide, FlashDebate } from '../records';

/** What the parts of an open room share. */
export const sala = {
  /** The open room's debate, as last read; none while the list shows. */
  debateAtual: undefined as FlashDebate | undefined,
  /** The side on which the person debates. */
  debateMySide: undefined as DebateSide | undefined,
  /** Their own camera and microphone, while the debate has them. */
  debateLocalStream: undefined as MediaStream | undefined,
  /** Ends a recording of that stream before it turns black and silent. */
  stopCut: undefined as (() => unknown) | undefined,
  /** Aborted when the room is left. */
  signal: AbortSignal.abort() as AbortSignal,
};

export const roomPath = (step = '') => `/api/flash-debates/${encodeURIComponent(sala.debateAtual?.code ?? '')}${step}`;
