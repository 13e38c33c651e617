import { expect, test } from '../support/fixtures';
import { openProgramme } from './programme';

test('notes, look and resolution stay on the device, until the account leaves it', async ({ someone }) => {
  const { page } = await someone('Ana', { colorScheme: 'light' });
  const ground = () => page.evaluate(() => getComputedStyle(document.body).colorScheme);
  const openSettings = () => page.getByRole('button', { name: 'Configurações' }).first().click();
  const choice = (name: string) => page.getByRole('combobox', { name, exact: true });
  await openProgramme(page);

  await page.getByRole('button', { name: 'Notas' }).click();
  const notes = page.getByRole('textbox', { name: 'Notas' });
  for (const [text, count] of [
    [' ', '0 palavras • 1 caractere'],
    ['oi', '1 palavra • 2 caracteres'],
    ['  boa   noite  ', '2 palavras • 15 caracteres'],
  ] as const) {
    await notes.fill(text);
    await expect(page.locator('#contadorNotas')).toHaveText(count);
  }
  await page.getByRole('switch', { name: 'Mostrar o roteiro sobre o palco' }).check();
  await expect(page.locator('#roteiroPalco')).toContainText('boa noite');

  await expect.poll(ground).toBe('dark');
  await openSettings();
  await choice('Aparência').selectOption('Automático');
  await expect.poll(ground).toBe('light');
  await page.emulateMedia({ colorScheme: 'dark' });
  await expect.poll(ground).toBe('dark');
  await choice('Resolução do programa').selectOption('1080p');
  await choice('Orientação').selectOption('Modo retrato');
  const stage = page.locator('#monitor');
  await expect(stage).toHaveJSProperty('width', 1080);
  await expect(stage).toHaveJSProperty('height', 1920);

  await page.reload();
  await openSettings();
  await expect(choice('Resolução do programa')).toHaveValue('1080');
  await expect(choice('Aparência')).toHaveValue('automatico');
  await expect(page.locator('#notasPrograma')).toHaveValue('  boa   noite  ');

  await page.goto('/');
  await page.getByRole('button', { name: 'Sair' }).click();
  await expect(page.getByRole('link', { name: 'Cadastre-se' })).toBeVisible();
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain('noite');
});

test('notes are not replaced by what is typed before the page knows whose they are', async ({ someone }) => {
  const { page, context } = await someone('Ana');
  const openNotes = async () => {
    await openProgramme(page);
    await page.getByRole('button', { name: 'Notas' }).click();
    return page.getByRole('textbox', { name: 'Notas' });
  };
  await (await openNotes()).fill('roteiro de ontem');
  let answer = () => {};
  const held = new Promise<void>((resolve) => (answer = resolve));
  await context.route('**/api/session', (route) => held.then(() => route.continue()));
  const notes = await openNotes();
  await notes.press('a');
  answer();
  await expect(notes).toHaveValue('roteiro de ontem');
  await notes.press('End');
  await notes.press('!');
  await expect(notes).toHaveValue('roteiro de ontem!');
});

test('another account of the device reads neither notes nor titles', async ({ someone, account }) => {
  const [{ page, user }, beto] = [await someone('Ana'), await account('Beto')];
  const [notes, titles] = [page.locator('#notasPrograma'), page.locator('#listaGravacoes')];
  await page.goto('/estudio/');
  await page.evaluate(
    (recording) => {
      localStorage.setItem('estudio-notas', 'segredo'); // as an earlier version stored them, for all
      localStorage.setItem('estudio-gravacoes', JSON.stringify([recording]));
    },
    { titulo: 'Entrevista', em: Date.now() },
  );
  const expectOwn = async () => {
    await page.reload();
    await expect(titles).toContainText('Entrevista');
    await expect(notes).toHaveValue('segredo');
  };
  await expectOwn();

  await page.request.post('/api/auth/login', { data: { login: beto.user.email, senha: 'segredo123' } });
  await page.reload();
  await expect(titles).toContainText('Nenhuma gravação ainda');
  await expect(notes).toHaveValue('');
  await page.request.post('/api/auth/contas/trocar', { data: { sub: user.sub } });
  await expectOwn();
});
