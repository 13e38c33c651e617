import { expect, test } from '../support/fixtures';

test('an invitation waits for the account, and leads into the room once', async ({ someone, guest, changeTown }) => {
  const ana = await someone('Ana');
  await changeTown(`UPDATE accounts SET badge = 'azul' WHERE id = '${ana.user.sub}'`);
  const { convite } = await (await ana.context.request.post('/api/radio/sala', { data: { nome: 'Mecânicos do Centro' } })).json();
  const address = `/radio${new URL(convite).search}`;

  const visitor = await guest();
  await visitor.page.goto(address);
  const signIn = visitor.page.locator('#radio-cards').getByRole('link', { name: 'Entrar na Voralê' });
  await expect(signIn).toHaveAttribute('href', `/entrar?returnTo=${encodeURIComponent(address)}`);
  expect(visitor.page.url()).toContain(address);

  const beto = await someone('Beto');
  await beto.page.goto(address);
  await expect(beto.page.locator('#radio-canal-nome')).toHaveText('Mecânicos do Centro');
  await expect(beto.page).toHaveURL(/\/radio$/);

  await beto.page.goto('/radio?convite=inventado');
  await expect(beto.page.locator('#radio-msg')).toHaveText('Convite inválido ou expirado.');
  await expect(beto.page).toHaveURL(/\/radio$/);
});
