import { bundle } from '../support/bundle';
import { expect, test } from '../support/fixtures';
import { withWebRtc } from '../support/sound';

type RtcPage = typeof import('../../client/shell/rtc/peer-link') & typeof import('../../client/shell/device/capture');

test.use(withWebRtc);

test('one player sounds at a time, a muted one does not count, and leaving the view pauses it', async ({ guest }) => {
  const { page } = await guest();
  await page.goto('/');
  await page.getByRole('heading').first().click(); // sound needs a gesture
  const players = await page.evaluateHandle(() =>
    [false, false, true].map((muted) => document.body.appendChild(Object.assign(new Audio('/sons/toque.wav'), { loop: true, muted }))),
  );
  const play = (index: number) => players.evaluate((all, i) => all[i]?.play(), index);
  const playing = () => players.evaluate((all) => all.map(({ paused }) => !paused));

  for (const index of [0, 1, 2]) await play(index);
  expect(await playing()).toEqual([false, true, true]);
  await players.evaluate((all) => Object.assign(all[2] ?? {}, { muted: false }));
  await expect.poll(playing).toEqual([false, false, true]);
  await page.locator('a[href="/grupos"]:visible').first().click();
  await expect.poll(playing).toEqual([false, false, false]);
});

test('a peer link carries a camera to an end that only receives, though signals are lost, repeated and overtaken', async ({ guest }) => {
  const { page } = await guest();
  await page.goto('/redefinir');
  await page.evaluate(
    await bundle(
      `import * as link from './shell/rtc/peer-link'; import * as device from './shell/device/capture'; Object.assign(window, link, device);`,
    ),
  );
  const received = await page.evaluate(async () => {
    const { createPeerLink, capture } = window as unknown as RtcPage;
    type Link = ReturnType<typeof createPeerLink>;
    /** A description gets through at its second try, so after its candidates; everything arrives twice. */
    const badSignalling = (to: () => Link) => {
      let tries = 0;
      return async (signal: Parameters<Link['receive']>[0]) => {
        if (signal.type !== 'candidate' && !tries++) throw new TypeError('Failed to fetch');
        await Promise.all([to().receive(signal), to().receive(signal)]);
      };
    };
    const video = Object.assign(document.createElement('video'), { muted: true, autoplay: true });
    const kinds: string[] = [];
    const { stream } = await capture({ audio: true, video: true });
    const camera: Link = createPeerLink({ stream, send: badSignalling(() => viewer) });
    const viewer: Link = createPeerLink({
      receive: ['video', 'audio'],
      send: badSignalling(() => camera),
      onTrack(incoming, { kind }) {
        kinds.push(kind);
        video.srcObject = incoming;
      },
    });
    await viewer.offer();
    await new Promise((resolve) => video.addEventListener('loadeddata', resolve));
    return { kinds, hasPicture: video.videoWidth > 0 };
  });
  expect(received).toEqual({ kinds: ['video', 'audio'], hasPicture: true });
});
