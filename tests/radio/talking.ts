import type { Page } from '@playwright/test';
import { ready } from '../conversations/calling';
import { expect, type Person } from '../support/fixtures';
import { voices, watchMedia } from '../support/sound';

/** Opens the radio in each person's browser and joins the channel where the scan waits: it would leave a silent one of another place. */
export async function tuneIn(...people: Person[]) {
  for (const person of people) await watchMedia(person);
  for (const { page } of people) {
    await ready(page, '/radio');
    await page.waitForFunction(() => window.Radio);
    await page.evaluate(() => window.Radio?.entrar('br'));
    await expect(page.locator('#radio-canal-nome')).toHaveText('Rádio Geral');
  }
}

const talkButton = (page: Page) => page.locator('#radio-ptt');

export async function hold(page: Page) {
  await talkButton(page).hover();
  await page.mouse.down();
}

export const letGo = (page: Page) => page.mouse.up();

export const expectVoices = (page: Page, count: number) => expect.poll(() => voices(page)).toBe(count);

export { talkButton };
