import type { LaunchOptions, Page } from '@playwright/test';
import type { Visitor } from './fixtures';

// Browsers hide their address behind a name that only others on the same network can look up; here nobody can.
const OPENLY = '--disable-features=WebRtcHideLocalIpsWithMdns';

/** For the browsers of tests in which people talk. */
export const talking = {
  launchOptions: ({ launchOptions }: { launchOptions: LaunchOptions }, use: (options: LaunchOptions) => Promise<void>) =>
    use({ ...launchOptions, args: [...(launchOptions.args ?? []), OPENLY] }),
};

export interface Watched extends Window {
  microphones: MediaStream[];
  lines: RTCPeerConnection[];
}

/** Keeps what a page opens, so that a test can look at it; `late` holds back every microphone for some milliseconds. */
export const watch = ({ context }: Visitor, late = 0) =>
  context.addInitScript((delay) => {
    const page = window as unknown as Watched;
    const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
    Object.assign(page, { microphones: [], lines: [] });
    navigator.mediaDevices.getUserMedia = async (wanted) => {
      await new Promise((resolve) => setTimeout(resolve, delay));
      const stream = await open(wanted);
      page.microphones.push(stream);
      return stream;
    };
    window.RTCPeerConnection = class extends RTCPeerConnection {
      constructor(...settings: ConstructorParameters<typeof RTCPeerConnection>) {
        super(...settings);
        page.lines.push(this);
      }
    };
  }, late);

export const openMicrophones = (page: Page) =>
  page.evaluate(() => {
    const tracks = (window as unknown as Watched).microphones.flatMap((stream) => stream.getTracks());
    return tracks.filter(({ readyState }) => readyState === 'live').length;
  });

/** How many people can be heard: those whose sound goes on for a moment. The device of tests beeps twice a second. */
export const voices = (page: Page) =>
  page.evaluate(async () => {
    const measure = async () => {
      const { lines } = window as unknown as Watched;
      const stats = await Promise.all(lines.map(async (line) => [...(await line.getStats()).values()]));
      return stats.map((line) => line.find(({ type }) => type === 'inbound-rtp')?.totalAudioEnergy ?? 0);
    };
    const before = await measure();
    await new Promise((resolve) => setTimeout(resolve, 1100));
    return (await measure()).filter((energy, i) => energy > (before[i] ?? 0) + 1e-6).length;
  });

/** Opens a page on which calls can arrive. */
export async function ready(page: Page, address = '/') {
  const listens = page.waitForResponse('**/api/voz/poll?desde=agora');
  await page.goto(address);
  await listens;
  return page;
}
