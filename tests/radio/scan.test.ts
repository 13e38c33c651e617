import { type Account, expect, test } from '../support/fixtures';

test.use({ settings: { RADIO_TURN_S: '600', RADIO_IDLE_S: '600' } });

/** Takes the floor of a channel, without a page. The returned function gives it back. */
async function speak({ context }: Account, canal: string) {
  const signal = async (acao: string) =>
    expect((await context.request.post('/api/radio/sinal', { data: { acao, canal } })).ok(), `${acao} ${canal}`).toBe(true);
  await signal('entrar');
  await signal('pedir');
  const askForEvents = async (): Promise<void> => void (await context.request.get('/api/radio/poll').then(askForEvents, () => {})); // until the test ends
  void askForEvents(); // who is not heard of loses the floor
  return () => signal('soltar');
}

test('automatic listening finds whoever speaks, stays with them, and ends for good', async ({ someone, account }) => {
  const { page } = await someone('Ana');
  const channel = page.locator('#radio-canal-nome');
  await page.clock.install();
  await page.goto('/radio');
  await page.getByLabel('Escolha sua cidade').selectOption('Recife');
  const power = page.getByRole('switch', { name: /a rádio/ });

  const letGo = await speak(await account('Beto'), 'cidade:campinas-sp');
  await page.getByLabel('Escutar').selectOption('Aleatório (Brasil)');
  await power.click();
  await expect(page.locator('#radio-msg')).toContainText(/📻 .*Campinas — Beto está no ar\./);
  await speak(await account('Caio'), 'cidade:recife-pe');
  await page.clock.fastForward(30_000);
  await page.clock.fastForward(30_000);
  await expect(channel, 'while he speaks').toContainText('Campinas');
  await letGo();
  await expect(page.locator('#radio-rxtx')).toHaveText('STBY');
  await page.clock.fastForward(7000);
  await page.clock.fastForward(13_000);
  await expect(channel, 'after a silence').toContainText('Recife');

  // The help channel is on no list of the scan: only a person's tap leads there, and nobody who waits for help is led away.
  const callEnds = await speak(await account('Dora'), 'socorro:recife-pe');
  await page.getByRole('button', { name: 'Próximo canal' }).click();
  await expect(channel).toHaveText(/Ajuda e Socorro/);
  await callEnds();
  await expect(page.locator('#radio-rxtx')).toHaveText('STBY');
  await page.clock.fastForward(30_000);
  await page.clock.fastForward(30_000);
  await expect(channel).toHaveText(/Ajuda e Socorro/);

  await page.getByLabel('Escolha sua cidade').selectOption('Campinas');
  await expect(channel, 'the radio moves with its region').toContainText('Campinas');

  const mini = page.getByRole('region', { name: 'Rádio em reprodução' });
  await expect(mini).toBeHidden();
  await page
    .getByRole('link', { name: 'Zazur' })
    .or(page.getByRole('link', { name: 'Vedaz Idezave' }))
    .first()
    .click();
  await expect(mini).toContainText('Campinas');
  await mini.getByRole('button', { name: 'Sair da rádio' }).click();
  await expect(mini).toBeHidden();
  await page.clock.fastForward(30_000);
  await page.goBack();
  await expect(power).not.toBeChecked();
  await expect(page.locator('#radio-painel')).toBeHidden();
});

test('whoever the server has lost sight of is back in their closed channel, and not in a public one', async ({ someone, changeTown }) => {
  const { page, context, user } = await someone('Ana');
  await changeTown(`UPDATE accounts SET badge = 'azul' WHERE id = '${user.sub}'`);
  const { canal } = await (await context.request.post('/api/radio/sala', { data: { nome: 'Mecânicos do Centro' } })).json();
  await page.goto('/radio');
  await page.waitForFunction(() => window.Radio);
  await page.evaluate((key) => window.Radio?.entrar(key), canal);
  await expect(page.locator('#radio-canal-nome')).toHaveText('Mecânicos do Centro');
  await context.request.post('/api/radio/sinal', { data: { acao: 'sair', canal } });
  await expect.poll(async () => (await context.request.get(`/api/radio/estado?canal=${canal}`)).status()).toBe(200);
});
