import type { FileChooser, Page } from '@playwright/test';

type Files = Parameters<FileChooser['setFiles']>[0];

async function startStory(page: Page, postButton: string, source: string) {
  await page.getByRole('button', { name: 'Suas fotos' }).click();
  await page.getByRole('button', { name: postButton }).click();
  await page.getByRole('button', { name: source }).click();
}

export const openStoryCamera = (page: Page) => startStory(page, '+ Adicionar foto (', 'Tirar foto agora');

export async function openStoryPicker(page: Page, postButton = '+ Adicionar foto (') {
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), startStory(page, postButton, 'Escolher foto')]);
  return chooser;
}

export const chooseStoryFile = async (page: Page, file: Files, postButton?: string) =>
  (await openStoryPicker(page, postButton)).setFiles(file);

/** Chooses files through the composer's media button. */
export async function attach(page: Page, files: Files) {
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Anexar mídia da sua biblioteca' }).click();
  await (await chooser).setFiles(files);
}
