import { expect, test } from '../support/fixtures';

test('whoever came through a provider is asked for the rest, and keeps what is theirs', async ({ someone }) => {
  const ana = await someone('Ana');
  const { page, context, user } = await someone('Beto');
  const own = { nome: 'Ana', email: ana.user.email, celular: '(81) 99999-0001' };
  for (const time of ['first', 'second']) expect((await ana.page.request.post('/api/me/profile', { data: own })).ok(), time).toBe(true);

  await context.route('**/api/session', async (route) => {
    const response = await route.fetch();
    const session = await response.json();
    session.user.profileDone = false;
    await route.fulfill({ response, json: session });
  });
  await page.goto('/feira');
  const form = page.getByRole('dialog', { name: 'Complete seu cadastro' });
  const fill = (label: string, value: string) => form.getByLabel(label).fill(value);
  const told = form.getByRole('alert');
  const button = form.getByRole('button', { name: 'Salvar e continuar' });
  await expect(form.getByLabel('E-mail')).toHaveValue(user.email);
  await expect(form.getByLabel('Cidade')).toHaveValue('Recife');
  await fill('Data de nascimento', '1990-02-28');
  await form.getByLabel('Sexo').selectOption('Outro');
  await fill('Endereço', 'Rua da Aurora, 100');
  await form.getByLabel('Mora em condomínio?').selectOption('Sim');
  await fill('Quadra', 'B');

  await fill('Celular com DDD', '+55 81 99999-0001');
  await button.click();
  await expect(told).toContainText('Já existe uma conta com este celular. É sua? Entre nela.');
  await fill('Celular com DDD', '81 99999-0002');
  await fill('Cidade', 'Atlântida');
  await button.click();
  await expect(told).toHaveText('Essa cidade ainda não está na rede. Escreva outra ou deixe em branco.');
  await fill('Cidade', 'sao paulo');
  await button.click();
  await expect(form).toBeHidden();

  const session = await (await page.request.get('/api/session')).json();
  expect(session.user).toMatchObject({
    name: 'Beto',
    email: user.email,
    phone: '81 99999-0002',
    city: 'sao-paulo-sp',
    state: 'sp',
    gender: 'outro',
  });
  expect(JSON.parse(session.user.address_extra)).toMatchObject({ quadra: 'B', nome: '' });
});
