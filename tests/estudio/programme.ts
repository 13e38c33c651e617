import { expect, type Locator, type Page } from '@playwright/test';

/** Opens a programme, and gives the link that invites to it. */
export async function openProgramme(page: Page, title = '') {
  await page.goto('/estudio/');
  await page.getByRole('button', { name: 'Criar novo programa' }).click();
  await page.getByLabel('Nome da gravação').fill(title);
  await page.getByRole('button', { name: 'Criar sala e continuar →' }).click();
  const link = page.getByLabel('Link do estúdio');
  await expect(link).toHaveValue(/\?sala=[A-Z0-9]{6}$/);
  await page.keyboard.press('Escape');
  return link.inputValue();
}

/** Somebody's box in the director's multiview. */
export const slotOf = (page: Page, name: string) => page.locator('#grade button', { hasText: name });

/** The video inside shows one new picture after another. A busy machine is slow to show them, and to say so. */
export async function expectMoving(box: Locator) {
  const video = box.locator('video').first();
  const frames = () => video.evaluate((element: HTMLVideoElement) => element.getVideoPlaybackQuality().totalVideoFrames);
  await expect(async () => {
    const before = await frames();
    await expect.poll(frames, { timeout: 10_000 }).toBeGreaterThan(before);
  }).toPass({ timeout: 60_000 });
}
