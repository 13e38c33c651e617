import type { UsoMapas } from '../../client/admin/plans/records';
import { type Account, expect, test } from '../support/fixtures';

test.use({ demo: true });

const badgeOf = async ({ context }: Account) => (await context.request.get('/api/selo/status')).json();

test('a suspended subscription loses the badge at once, and gets back the time that was left', async ({ staff, resident }) => {
  const { page } = await staff('admin');
  const dandara = await resident('dandara');
  const before = await badgeOf(dandara);
  expect(before.seloAtivo).toBe(true);
  await page.goto('/admin');
  await page.getByRole('tab', { name: 'Planos Trazi' }).click();
  const row = page.locator('#planos-assinaturas').getByRole('row', { name: /Dandara Lima/ });
  const decide = async (verb: string) => {
    await row.getByRole('button', { name: verb }).click();
    await page.getByRole('dialog').getByRole('button', { name: verb }).click();
  };
  await page.getByText('Em dia (').click();
  await decide('Suspender');
  await expect(row).toContainText('suspensa pela equipe');
  expect((await badgeOf(dandara)).seloAtivo).toBe(false);
  await decide('Reativar');
  await expect(row).toContainText('em dia');
  expect(await badgeOf(dandara)).toEqual(before);
});

test('whoever pays after a suspension loses nothing of what they had', async ({ staff, resident }) => {
  const { context } = await staff('admin');
  const [dandara, biu] = [await resident('dandara'), await resident('biu')];
  const suspend = async ({ user }: Account) =>
    (await context.request.post(`/api/admin/trazi/assinaturas/${user.sub}/status`, { data: { status: 'inadimplente' } })).status();

  const give = ({ user }: Account, data: object) =>
    context.request.post(`/api/admin/users/${user.sub}/badge`, { data: { badge: 'azul', ...data } });
  await give(dandara, { indefinite: true });
  expect(await suspend(dandara)).toBe(200);
  const charge = await dandara.context.request.post('/api/selo/criar-pix', { data: { plano: 'mensal', cpfCnpj: '12345678909' } });
  await dandara.context.request.post('/api/selo/simular-pagamento', { data: await charge.json() });
  expect(await badgeOf(dandara), 'a badge without an end').toMatchObject({ seloAtivo: true });
  expect(await badgeOf(dandara)).not.toHaveProperty('badgeUntil');

  const { diasRestantes } = await badgeOf(biu);
  expect(await suspend(biu)).toBe(200);
  await give(biu, { amount: 1990, days: 30 });
  expect(await badgeOf(biu), 'paid to the staff').toMatchObject({ diasRestantes: diasRestantes + 30 });
});

test('a period that is over stands among the lapsed ones, and reactivating begins a new one', async ({ staff, resident, changeTown }) => {
  const { context } = await staff('admin');
  const dandara = await resident('dandara');
  await changeTown("UPDATE accounts SET badge_until = 1 WHERE username = 'dandara'");
  const { sub } = dandara.user;
  const subscription = async () => {
    const { assinaturas } = await (await context.request.get('/api/admin/trazi/planos')).json();
    return assinaturas.find((each: { sub: string }) => each.sub === sub);
  };
  await expect.poll(subscription).toMatchObject({ vencida: true, status: 'período encerrado' });
  const resume = () => context.request.post(`/api/admin/trazi/assinaturas/${sub}/status`, { data: { status: 'ativa' } });
  expect((await resume()).status()).toBe(200);
  expect((await resume()).status(), 'a second press').toBe(409);
  expect(await badgeOf(dandara)).toMatchObject({ seloAtivo: true, diasRestantes: 30 });
});

test('a badge that the staff were paid for counts in the revenue of a month', async ({ staff, resident }) => {
  const { context } = await staff('admin');
  const { user } = await resident('caio');
  const revenue = async () => (await (await context.request.get('/api/admin/trazi/planos')).json()).resumo.receitaMensalCents;
  const before = await revenue();
  const badge = { badge: 'azul', amount: 6000, motivo: 'Promoção', indefinite: false, days: 60 };
  expect((await context.request.post(`/api/admin/users/${user.sub}/badge`, { data: badge })).status()).toBe(200);
  expect(await revenue()).toBe(before + 3000);
});

test('the entry plan and the badge have one price; an amount that is no number is refused', async ({ staff, resident }) => {
  const { page } = await staff('admin');
  const caio = await resident('caio');
  await page.goto('/admin');
  await page.getByRole('tab', { name: 'Planos Trazi' }).click();
  await page.getByRole('button', { name: 'Editar Rove Divi' }).click();
  const [price, notice] = [page.getByLabel('Mensal (R$)', { exact: true }), page.locator('#plano-aviso')];
  const save = page.getByRole('button', { name: 'Salvar plano' });
  await price.fill('vinte');
  await save.click();
  await expect(notice).toHaveText('O preço mensal: escreva um valor em reais, como 29,90.');
  await price.fill('24,9');
  await page.getByLabel('Entitlements').fill('{selo: true}');
  await save.click();
  await expect(notice).toHaveText('Entitlements precisa ser JSON válido.');
  await page.getByLabel('Entitlements').fill('');
  await page.getByRole('switch', { name: 'Plano ativo' }).uncheck();
  await save.click();
  await expect(notice).toHaveText('Editando selo_azul');
  expect((await badgeOf(caio)).precos.mensalCents).toBe(2490);
  const order = await caio.context.request.post('/api/selo/criar-pix', { data: { plano: 'mensal', cpfCnpj: '12345678909' } });
  expect(order.status(), 'closed to new subscribers').toBe(409);
});

test('the use of the map is what was really asked of it', async ({ staff, guest }) => {
  const { page, context } = await staff('admin');
  const visitor = await guest();
  const usage = async (): Promise<UsoMapas> => (await context.request.get('/api/admin/trazi/api-usage')).json();
  const callsOf = ({ itens }: UsoMapas, operation: string) => itens.find(({ operacao }) => operacao === operation)?.noMes ?? 0;
  const before = await usage();
  for (const lat of [-8.05, -8.06, -8.07]) await visitor.context.request.get(`/api/trazi/reverse?lat=${lat}&lng=-34.89`);
  const after = await usage();
  expect(callsOf(after, 'Endereço do pino') - callsOf(before, 'Endereço do pino')).toBe(3);

  await page.goto('/admin');
  await page.getByRole('tab', { name: 'Planos Trazi' }).click();
  await expect(page.locator('#planos-mapas')).toContainText('não tem franquia, e nenhuma chamada é cobrada');

  // A provider from outside would have an allowance.
  const franquia = { rotulo: 'Rotas', percentual: 92, unidades: 92, limite: 100, nivel: 'critico', projecao: 70, ritmoDia: 3.4 } as const;
  await page.route('**/api-usage', (route) => route.fulfill({ json: { ...after, franquias: [franquia], diasCorridos: 1 } }));
  await page.getByRole('button', { name: 'Atualizar' }).click();
  await expect(page.locator('#planos-mapas')).toContainText('Rotas em 92% da franquia gratuita do mês (92 de 100 chamadas) — o excedente');
  await expect(page.locator('#planos-mapas')).toContainText('(1 dia corrido)');
  await expect(page.locator('#planos-mapas')).toContainText('cabe com 30 de folga');
  await page.route('**/api-usage', (route) => route.abort());
  await page.getByRole('button', { name: 'Atualizar' }).click();
  await expect(page.locator('#planos-mapas')).toHaveText('Não foi possível ler o consumo de mapas.');
});
