import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import type { DoorScan } from '../../../client/local/tickets/records';
import { expect, test } from '../../support/fixtures';
import { organise } from './steps';

const film = join(process.env.TEST_FOLDER as string, `ticket-${process.env.TEST_WORKER_INDEX}.mjpeg`);

test.use({
  launchOptions: async ({ launchOptions }, use) =>
    use({ ...launchOptions, args: [...(launchOptions.args ?? []), `--use-file-for-fake-video-capture=${film}`] }),
});

/** A phone's screen as a camera at arm's length sees it: a little turned, not quite sharp, in the dark. */
async function filmPhone(screenshot: Buffer) {
  const phone = await sharp(screenshot).resize({ height: 1000 }).rotate(8, { background: '#15171c' }).blur(0.8).toBuffer();
  const frame = await sharp(phone)
    .resize({ width: 1280, height: 720, fit: 'cover', position: 'centre' })
    .linear(0.8, 10)
    .jpeg({ quality: 70 })
    .toBuffer();
  mkdirSync(process.env.TEST_FOLDER as string, { recursive: true });
  writeFileSync(film, Buffer.concat(Array(5).fill(frame)));
}

for (const [theme, rotating] of [
  ['light', true],
  ['dark', false],
] as const) {
  test(`the door's camera reads a ticket from its holder's phone (${theme}, ${rotating ? 'rotating' : 'plain'})`, async ({
    account,
    guest,
  }) => {
    const ana = await account('Ana');
    const event = await organise(ana, { ticketRotating: rotating, ticketPhoto: true });
    const [code] = await event.issue({ seats: 3, buyerName: 'Beto' });

    const holder = await guest({ viewport: { width: 390, height: 844 }, deviceScaleFactor: 2, colorScheme: theme });
    await holder.page.goto(`/ingresso/${code}`);
    await expect(holder.page.getByRole('img', { name: 'QR Code do ingresso' })).toBeVisible();
    await filmPhone(await holder.page.screenshot());

    const door = await guest({ viewport: { width: 390, height: 844 } });
    if (rotating)
      await door.page.addInitScript(() => {
        const { postMessage } = Worker.prototype;
        // A phone that searches each picture for this long.
        Worker.prototype.postMessage = function (...picture) {
          setTimeout(() => Reflect.apply(postMessage, this, picture), 1500);
        };
      });
    await door.page.goto(event.door);
    const sent = door.page.waitForRequest('**/redeem');
    await door.page.getByRole('button', { name: 'Câmera' }).click();
    expect((await sent).postDataJSON().sig, 'the signed code, or the plain one').toEqual(rotating ? expect.any(String) : undefined);
    await expect(door.page.getByRole('status').filter({ hasText: 'Entrada liberada' })).toContainText('Beto · 1 de 3 lugares');
    // Somebody who holds the phone up for longer comes in once.
    await expect(door.page.getByText('Este ingresso já foi lido.')).toBeVisible();
    expect(await event.numbers()).toMatchObject({ entradas: 1, tentativas_duplicadas: 0 });

    const { scans } = await event.call<{ scans: DoorScan[] }>(`${event.path}/door/scans?k=${event.doorKey}`);
    const photo = scans[0]?.foto as string;
    expect((await ana.context.request.get(photo)).headers()['content-type']).toBe('image/jpeg');
    expect((await holder.context.request.get(photo)).status(), 'for the organiser alone').toBe(404);
  });
}
