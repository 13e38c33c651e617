import { pausePlayer } from './playback';

/** The microphone, the camera or both, as one feature holds them. */
export interface Capture {
  stream: MediaStream;
  /** Use this and never `track.enabled`: unmuting has no effect while another feature has the microphone. */
  setMuted(muted: boolean): void;
  /** Stops the tracks. A capture that this one suspended resumes. */
  release(): void;
}

export interface CaptureOptions {
  /** Releases the capture, also while the permission prompt is still open. */
  signal?: AbortSignal;
  /** Another feature has taken the device, and this capture is released. Called just before its tracks stop. */
  onTaken?(): void;
  /** For what outlasts an interruption (a call, a voice room): instead of being released, its tracks are disabled meanwhile. */
  onSuspend?(suspended: boolean): void;
}

interface Holder extends CaptureOptions {
  constraints: MediaStreamConstraints;
  stream?: MediaStream;
  muted: boolean;
  suspended: boolean;
}

/** Oldest first: a device belongs to the last one that asked for it. */
let holders: Holder[] = [];

export const canCapture = () => !!navigator.mediaDevices?.getUserMedia;

/**
 * The page's only `getUserMedia`, so that no two features hear the same microphone. Rejects as the browser does, and with
 * an AbortError when it was released or taken before the browser answered.
 */
export async function capture(constraints: MediaStreamConstraints, options: CaptureOptions = {}): Promise<Capture> {
  options.signal?.throwIfAborted();
  const holder: Holder = { ...options, constraints, muted: false, suspended: false };
  const displaced = holders.filter((other) => !other.onSuspend && shareDevice(other, holder));
  holders.push(holder);
  for (const other of displaced) {
    other.onTaken?.();
    release(other);
  }
  updateHolders();
  if (constraints.audio) pausePlayer(); // the microphone would pick it up
  options.signal?.addEventListener('abort', () => release(holder), { once: true });
  try {
    holder.stream = await navigator.mediaDevices.getUserMedia(constraints);
    if (!holders.includes(holder)) throw new DOMException('The capture was released before it began.', 'AbortError');
  } catch (error) {
    release(holder);
    throw error;
  }
  updateHolders();
  return {
    stream: holder.stream,
    setMuted(muted) {
      holder.muted = muted;
      updateHolders();
    },
    release: () => release(holder),
  };
}

const shareDevice = ({ constraints: a }: Holder, { constraints: b }: Holder) => !!((a.audio && b.audio) || (a.video && b.video));

function release(holder: Holder) {
  for (const track of holder.stream?.getTracks() ?? []) track.stop();
  holders = holders.filter((other) => other !== holder);
  updateHolders();
}

function updateHolders() {
  for (const [i, holder] of holders.entries()) {
    const suspended = holders.slice(i + 1).some((newer) => shareDevice(newer, holder));
    for (const track of holder.stream?.getTracks() ?? []) track.enabled = !suspended && !(holder.muted && track.kind === 'audio');
    if (suspended === holder.suspended) continue;
    holder.suspended = suspended;
    holder.onSuspend?.(suspended);
  }
}
