import type { LaunchOptions, Page } from '@playwright/test';
import type { Visitor } from './fixtures';

// Chromium hides local addresses behind mDNS names, which nothing resolves here.
export const NO_MDNS = '--disable-features=WebRtcHideLocalIpsWithMdns';

/** `test.use(withWebRtc)` lets the browsers of a file connect to each other. */
export const withWebRtc = {
  launchOptions: ({ launchOptions }: { launchOptions: LaunchOptions }, use: (options: LaunchOptions) => Promise<void>) =>
    use({ ...launchOptions, args: [...(launchOptions.args ?? []), NO_MDNS] }),
};

/** What `watchMedia` keeps on a page. Times are `Date.now()`, so those of two pages can be compared. */
interface MediaLog {
  microphones: { track: MediaStreamTrack; openedAt: number; closedAt?: number }[];
  cameras: MediaStreamTrack[];
  connections: RTCPeerConnection[];
  lastTapAt: number;
  /** Every `getUserMedia` waits for it. */
  permission?: Promise<void>;
  grantPermission?(): void;
}

declare global {
  interface Window {
    mediaLog: MediaLog;
    /** How many sounds of the app have started; kept by `countSounds`. */
    sounds: number;
  }
}

/** Logs the microphones and peer connections of somebody's pages. Call it before they open. */
export const watchMedia = ({ context }: Visitor) =>
  context.addInitScript(() => {
    if (!navigator.mediaDevices) return; // about:blank
    const log: MediaLog = { microphones: [], cameras: [], connections: [], lastTapAt: 0 };
    window.mediaLog = log;
    addEventListener('click', () => (log.lastTapAt = Date.now()), true);
    const getUserMedia = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
    navigator.mediaDevices.getUserMedia = async (constraints) => {
      await log.permission;
      const stream = await getUserMedia(constraints);
      log.cameras.push(...stream.getVideoTracks());
      for (const track of stream.getAudioTracks()) {
        const entry: MediaLog['microphones'][number] = { track, openedAt: Date.now() };
        log.microphones.push(entry);
        track.stop = () => {
          entry.closedAt ??= Date.now();
          MediaStreamTrack.prototype.stop.call(track);
        };
      }
      return stream;
    };
    window.RTCPeerConnection = class extends RTCPeerConnection {
      constructor(configuration?: RTCConfiguration) {
        super(configuration);
        log.connections.push(this);
      }
    };
  });

/** Leaves the page's permission prompt open until the returned function is called. */
export async function holdPermission(page: Page) {
  await page.evaluate(() => {
    window.mediaLog.permission = new Promise((resolve) => (window.mediaLog.grantPermission = resolve));
  });
  return () => page.evaluate(() => window.mediaLog.grantPermission?.());
}

/** When each microphone of the page was opened and closed, oldest first. */
export const microphones = (page: Page) => page.evaluate(() => window.mediaLog.microphones.map(({ track, ...times }) => times));

export const openMicrophones = (page: Page) =>
  page.evaluate(() => window.mediaLog.microphones.filter(({ track }) => track.readyState === 'live').length);

export const openCameras = (page: Page) =>
  page.evaluate(() => window.mediaLog.cameras.filter(({ readyState }) => readyState === 'live').length);

export const lastTapAt = (page: Page) => page.evaluate(() => window.mediaLog.lastTapAt);

/**
 * How many people the page hears. The fake microphone beeps twice a second, so each connection is measured over 1.1 s of
 * played samples, however long a busy machine takes for them.
 */
export const voices = (page: Page) =>
  page.evaluate(async () => {
    const isAudible = async (connection: RTCPeerConnection) => {
      const read = async () =>
        [...(await connection.getStats()).values()].find(({ type, kind }) => type === 'inbound-rtp' && kind === 'audio');
      const start = await read();
      while (start && connection.connectionState === 'connected') {
        await new Promise((resolve) => setTimeout(resolve, 100));
        const now = await read();
        if (now?.totalAudioEnergy > start.totalAudioEnergy + 1e-6) return true;
        if (!now || now.totalSamplesDuration > start.totalSamplesDuration + 1.1) break;
      }
      return false;
    };
    return (await Promise.all(window.mediaLog.connections.map(isAudible))).filter(Boolean).length;
  });

/** Resolves with the time at which the page's newest connection next receives audio. Start it before what should bring it. */
export const nextAudioAt = (page: Page) =>
  page.evaluate(async () => {
    const packets = async () => {
      const stats = await window.mediaLog.connections.at(-1)?.getStats();
      return [...(stats?.values() ?? [])].find(({ type }) => type === 'inbound-rtp')?.packetsReceived ?? 0;
    };
    const before = await packets();
    while ([0, before].includes(await packets())) await new Promise((resolve) => setTimeout(resolve, 25));
    return Date.now();
  });

/** Counts the sounds that somebody's pages start. Call it before they open. */
export const countSounds = ({ context }: Visitor) =>
  context.addInitScript(() => {
    const { start } = AudioBufferSourceNode.prototype;
    window.sounds = 0;
    AudioBufferSourceNode.prototype.start = function (...when) {
      window.sounds++;
      start.apply(this, when);
    };
  });
