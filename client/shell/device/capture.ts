import { pausePlayer } from './playback';

/** The microphone, the camera or both, as one feature holds them. */
export interface Capture {
  stream: MediaStream;
  /** Use this and never `track.enabled`: unmuting has no effect while another feature has the device. */
  setMuted(muted: boolean, kind?: DeviceKind): void;
  /** Stops the tracks, or those of one kind. A capture that this one suspended resumes. */
  release(kind?: DeviceKind): void;
}

export type DeviceKind = 'audio' | 'video';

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
  muted: Set<string>;
  suspended: boolean;
  onRelease?(): void;
}

/** Oldest first: a device belongs to the last one that asked for it. Another tab's capture is one without a stream. */
let holders: Holder[] = [];
/** Open only while there are holders: a message would evict a page from the back/forward cache. */
let otherTabs: BroadcastChannel | undefined;

/** Whether somebody is being heard or recorded in this tab: nothing may begin to sound by itself. */
export const isMicrophoneOpen = () => holders.some(({ constraints }) => constraints.audio);

const microphoneListeners: (() => unknown)[] = [];

/** Called whenever `isMicrophoneOpen` may have changed: for what must be silent while somebody talks elsewhere in the page. */
export const onMicrophone = (listener: () => unknown) => void microphoneListeners.push(listener);

/** The microphone for a voice. */
export const VOICE: MediaStreamConstraints = { audio: { echoCancellation: true, noiseSuppression: true, autoGainControl: true } };

export const canCapture = () => !!navigator.mediaDevices?.getUserMedia;

/**
 * The page's only `getUserMedia`, so that no two features hear the same microphone, in this tab or another. Rejects as the
 * browser does, and with an AbortError when it was released or taken before the browser answered.
 */
export async function capture(constraints: MediaStreamConstraints, options: CaptureOptions = {}): Promise<Capture> {
  options.signal?.throwIfAborted();
  const holder = addHolder(constraints, options);
  if (constraints.audio) pausePlayer(); // the microphone would pick it up
  options.signal?.addEventListener('abort', () => release(holder), { once: true });
  try {
    announceToOtherTabs(holder);
    holder.stream = await navigator.mediaDevices.getUserMedia(constraints);
    if (!holders.includes(holder)) throw new DOMException('The capture was released before it began.', 'AbortError');
  } catch (error) {
    release(holder);
    throw error;
  }
  updateHolders();
  return {
    stream: holder.stream,
    setMuted(muted, kind = 'audio') {
      if (muted) holder.muted.add(kind);
      else holder.muted.delete(kind);
      updateHolders();
    },
    release(kind) {
      const isKept = (track: MediaStreamTrack) => !!kind && track.kind !== kind && track.readyState === 'live';
      if (!kind || !holder.stream?.getTracks().some(isKept)) return release(holder);
      for (const track of holder.stream.getTracks()) if (track.kind === kind) track.stop();
      holder.constraints = { ...holder.constraints, [kind]: false };
      updateHolders();
    },
  };
}

function addHolder(constraints: MediaStreamConstraints, options: CaptureOptions) {
  const holder: Holder = { ...options, constraints, muted: new Set(), suspended: false };
  const displaced = holders.filter((other) => !other.onSuspend && shareDevice(other, holder));
  holders.push(holder);
  for (const other of displaced) {
    other.onTaken?.();
    release(other);
  }
  updateHolders();
  return holder;
}

interface Announcement {
  constraints: MediaStreamConstraints;
  /** Held for as long as the capture lasts. The browser frees it also when the tab is closed or crashes. */
  lock: string;
}

function announceToOtherTabs(holder: Holder) {
  otherTabs ??= Object.assign(new BroadcastChannel('vorale.capture'), { onmessage: yieldToOtherTab });
  const lock = `vorale.capture.${crypto.randomUUID()}`;
  void navigator.locks.request(lock, () => {
    if (!holders.includes(holder)) return;
    otherTabs?.postMessage({ constraints: holder.constraints, lock } satisfies Announcement);
    return new Promise<void>((resolve) => (holder.onRelease = resolve));
  });
}

function yieldToOtherTab({ data: { constraints, lock } }: MessageEvent<Announcement>) {
  const holder = addHolder(constraints, { onSuspend() {} }); // only its own tab releases it
  void navigator.locks.request(lock, () => release(holder));
}

const shareDevice = ({ constraints: a }: Holder, { constraints: b }: Holder) => !!((a.audio && b.audio) || (a.video && b.video));

function release(holder: Holder) {
  for (const track of holder.stream?.getTracks() ?? []) track.stop();
  holders = holders.filter((other) => other !== holder);
  holder.onRelease?.();
  if (!holders.length) {
    otherTabs?.close();
    otherTabs = undefined;
  }
  updateHolders();
}

function updateHolders() {
  for (const [i, holder] of holders.entries()) {
    const suspended = holders.slice(i + 1).some((newer) => shareDevice(newer, holder));
    for (const track of holder.stream?.getTracks() ?? []) track.enabled = !suspended && !holder.muted.has(track.kind);
    if (suspended === holder.suspended) continue;
    holder.suspended = suspended;
    holder.onSuspend?.(suspended);
  }
  for (const listener of microphoneListeners) listener();
}
