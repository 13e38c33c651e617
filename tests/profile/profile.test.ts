import type { Page } from '@playwright/test';
import sharp from 'sharp';
import { expect, publish, test } from '../support/fixtures';

/** Follows a link inside the page, so that what the page remembers is put to the test. */
const openLink = (page: Page, address: string) =>
  page.evaluate((href) => {
    const link = Object.assign(document.createElement('a'), { href });
    document.body.append(link);
    link.click();
  }, address);

const picture = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: 'red' } })
    .png()
    .toBuffer();

test('two people meet on a profile: one follows, writes and leaves a visit', async ({ someone }) => {
  const [ana, beto] = [await someone('Ana'), await someone('Beto')];
  const { page } = beto;
  await page.goto(`/perfil?u=${ana.user.sub}`);
  await expect(page.getByRole('heading', { name: 'Ana', exact: true })).toBeVisible();
  const followers = page.getByRole('button', { name: /Seguidores/ });
  await expect(followers).toHaveText('0 Seguidores');
  await page.getByRole('button', { name: 'Seguir Ana' }).click();
  await expect(followers).toHaveText('1 Seguidores');
  await followers.click();
  await expect(page.getByRole('dialog', { name: 'Seguidores' })).toContainText('Beto');
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: 'Chamar no Devu Vave' }).click();
  await expect(page).toHaveURL(/\/devu-vave\/\d+/);

  await ana.page.goto('/perfil');
  await expect(ana.page.getByRole('button', { name: /Seguidores/ })).toHaveText('1 Seguidores');
  await ana.page.getByRole('button', { name: '👣 Visitas' }).click();
  const visits = ana.page.getByRole('dialog', { name: 'Quem visitou seu perfil' });
  await visits.getByRole('link', { name: 'Beto' }).click();
  await expect(ana.page.getByRole('heading', { name: 'Beto', exact: true })).toBeVisible();
  await expect(visits).toBeHidden();
  await expect(ana.page.getByRole('button', { name: 'Editar perfil' })).toBeHidden();
});

test('whoever only writes messages can be blocked, too: their name leads to the profile, where it is done', async ({
  someone,
  account,
}) => {
  const [{ page }, beto] = [await someone('Ana'), await account('Beto')];
  const post = async (path: string, data: object) => (await beto.context.request.post(`/api/conversations${path}`, { data })).json();
  const { sub } = (await (await page.request.get('/api/session')).json()).user;
  const { convId } = await post('', { sub });
  await post(`/${convId}/messages`, { body: 'Eu sei que você leu' });
  await page.goto(`/devu-vave/${convId}`);
  await page.locator('#pr-peer').click();
  await page.getByRole('button', { name: 'Silenciar ou bloquear' }).click();
  await page.getByRole('dialog', { name: 'Beto' }).getByRole('button', { name: 'Bloquear' }).click();
  await page.getByRole('dialog', { name: 'Bloquear Beto?' }).getByRole('button', { name: 'Bloquear pessoa' }).click();
  await expect(page.getByText('Pessoa bloqueada.')).toBeVisible();
  expect(await post(`/${convId}/messages`, { body: 'Oi?' })).toHaveProperty('error');
  await page.goto('/perfil');
  await expect(page.getByRole('button', { name: 'Editar perfil' })).toBeVisible();
  await expect(page.getByRole('button', { name: 'Silenciar ou bloquear' }), 'nobody blocks themselves').toBeHidden();
});

test('the pinned post stands first and once, and going back finds the old place', async ({ someone, account }) => {
  const [ana, beto] = [await account('Ana'), await someone('Beto')];
  const ids: number[] = [];
  for (let i = 0; i < 25; i++) ids.push(await publish(ana, { body: `Post ${i}\n\n\n\n\nfim` }));
  const pinned = ids[2];
  await ana.context.request.post(`/api/posts/${pinned}/pin`);
  const { page } = beto;
  await page.goto(`/perfil?u=${ana.user.sub}`);
  const cards = page.locator('#profile-posts [data-post-id]');
  await expect(cards.first()).toContainText('📌 Fixado no perfil');
  await expect(cards.first()).toHaveAttribute('data-post-id', String(pinned));
  await expect(async () => {
    await page.mouse.wheel(0, 5000);
    await expect(cards).toHaveCount(ids.length, { timeout: 500 });
  }).toPass();
  const shown = await cards.evaluateAll((all) => all.map((card) => Number((card as HTMLElement).dataset.postId)));
  expect(shown).toEqual([pinned, ...ids.filter((id) => id !== pinned).toReversed()]);

  // Over the post's page and over another profile.
  await page.getByText('Conta', { exact: true }).click();
  const read = page.locator(`#profile-posts [data-post-id="${ids[7]}"]`);
  for (const link of [read.getByRole('link', { name: 'Comentar' }), page.getByRole('link', { name: 'Meu Perfil' })]) {
    await read.evaluate((card) => card.scrollIntoView({ block: 'center' }));
    const top = await read.evaluate((card) => card.getBoundingClientRect().top);
    await link.click();
    await expect(read).toBeHidden();
    await page.goBack();
    await expect.poll(() => read.evaluate((card, before) => Math.abs(card.getBoundingClientRect().top - before), top)).toBeLessThan(2);
  }
});

test('somebody edits their profile, and others see it', async ({ someone, account }) => {
  const [ana, beto] = [await someone('Ana'), await account('Beto')];
  const { page } = ana;
  await page.goto('/perfil');
  await page.getByRole('button', { name: 'Editar perfil' }).click();
  const form = page.getByRole('form', { name: 'Editar perfil' });
  const save = form.getByRole('button', { name: 'Salvar' });
  const says = (text: string) => expect(page.getByRole('status').last()).toHaveText(text);
  await expect(form.getByLabel('Nome de exibição')).toHaveValue('Ana');

  const choose = async (button: string, name: string, buffer: Buffer) => {
    const chooser = page.waitForEvent('filechooser');
    await form.getByRole('button', { name: button }).click();
    await (await chooser).setFiles({ name, mimeType: 'image/png', buffer });
  };
  await choose('Trocar foto', 'grande.png', Buffer.alloc(5 * 1024 * 1024 + 1));
  await says('Imagem muito grande (máx. 5 MB).');
  await choose('Trocar capa', 'capa.png', await picture(600, 200));
  await expect(form.getByRole('button', { name: 'Capa anexada' })).toBeVisible();
  await choose('Trocar foto', 'em-pe.png', await picture(200, 600));
  await expect(form.getByRole('button', { name: 'Foto anexada' })).toBeVisible();

  await form.getByLabel('Frase de perfil').fill('Gosto de mar');
  await form.getByLabel('Nome de usuário único').fill(beto.user.username);
  await save.click();
  await says(`@${beto.user.username} já tem dono. Escolha outro nome de usuário.`);
  await form.getByLabel('Nome de usuário único').fill('@Loja_Azul');
  await form.getByLabel('Nome de exibição').fill('Ana Lima');
  await save.click();
  await expect(form).toBeHidden();
  await expect(page.getByRole('heading', { name: 'Ana Lima' })).toBeVisible();
  await expect(page.locator('#user-name')).toHaveText('Ana Lima');

  const other = await beto.context.newPage();
  await other.goto('/perfil?u=%40loja_azul');
  await expect(other.getByRole('heading', { name: 'Ana Lima' })).toBeVisible();
  await expect(other.locator('#profile-bio')).toHaveText('Gosto de mar');
  const shape = () => other.locator('#profile-avatar img').evaluate((face: HTMLElement) => face.offsetHeight / face.offsetWidth);
  expect(await shape(), 'an upright photo is round, too').toBe(1);
  await expect
    .poll(() => other.locator('#profile-cover img').evaluate((image: HTMLImageElement) => image.naturalWidth))
    .toBeGreaterThan(100);
});

test('a profile that was opened before another device changed it brings nothing back', async ({ someone }) => {
  const { page, context } = await someone('Ana');
  await page.goto('/perfil');
  await page.getByRole('button', { name: 'Editar perfil' }).click();
  await context.request.post('/api/profile', { data: { name: 'Ana Lima', username: 'ana_lima' } });
  await page.getByLabel('Frase de perfil').fill('Faço bolo de rolo.');
  await page.getByRole('button', { name: 'Salvar' }).click();
  await expect(page.getByRole('heading', { name: 'Ana Lima' })).toBeVisible();
  await expect(page.locator('#view-perfil')).toContainText('@ana_lima');
  await expect(page.locator('#view-perfil')).toContainText('Faço bolo de rolo.');

  // Nor does a change whose answer was lost, and which was given up.
  await context.route('**/api/profile', (route) => route.fetch().then(() => route.abort()), { times: 1 });
  await page.getByRole('button', { name: 'Editar perfil' }).click();
  await page.getByLabel('Frase de perfil').fill('Faço cuscuz.');
  await page.getByRole('button', { name: 'Salvar' }).click();
  await expect(page.getByText('Erro ao salvar o perfil')).toBeVisible();
  await page.getByRole('button', { name: 'Cancelar' }).click();
  await expect(page.locator('#profile-bio')).toHaveText('Faço cuscuz.');
  await context.request.post('/api/profile', { data: { about: 'Faço tapioca.' } });
  await page.getByRole('button', { name: 'Editar perfil' }).click();
  await page.getByLabel('Nome de exibição').fill('Ana Melo');
  await page.getByRole('button', { name: 'Salvar' }).click();
  await expect(page.getByRole('heading', { name: 'Ana Melo' })).toBeVisible();
  await expect(page.locator('#profile-bio')).toHaveText('Faço tapioca.');
});

test('a profile that does not load leaves nothing of the one before, and a late one is dropped', async ({ someone, account }) => {
  const [ana, beto, caio] = [await someone('Ana'), await account('Beto'), await account('Caio')];
  const { page } = ana;
  await page.goto(`/perfil?u=${beto.user.sub}`);
  const follow = page.getByRole('button', { name: /^Seguir/ });
  await expect(follow).toBeVisible();
  const open = (sub: string) => openLink(page, `/perfil?u=${sub}`);

  await page.route(`**/api/profile?sub=${caio.user.sub}`, (route) => route.abort(), { times: 1 });
  await open(caio.user.sub);
  await expect(page.getByText('Não foi possível carregar este perfil.')).toBeVisible();
  await expect(follow).toBeHidden();
  await expect(page.getByRole('tab')).toHaveCount(0);
  await page.getByRole('button', { name: 'Tentar de novo' }).click();
  await expect(page.getByRole('heading', { name: 'Caio' })).toBeVisible();

  let answer = () => {};
  const held = new Promise<void>((resolve) => (answer = resolve));
  await page.route(`**/api/profile?sub=${beto.user.sub}`, async (route) => held.then(() => route.continue()));
  await open(beto.user.sub);
  await open(ana.user.sub);
  await expect(page.getByRole('button', { name: 'Editar perfil' })).toBeVisible();
  answer();
  await page.waitForLoadState('networkidle');
  await expect(page.getByRole('heading', { level: 1 })).toHaveText('Ana');
});

test('a pinned post is known as such in the feed, and is gone once deleted', async ({ someone }) => {
  const ana = await someone('Ana');
  const [first, second] = [await publish(ana, { body: 'Um' }), await publish(ana, { body: 'Dois' })];
  const { page } = ana;
  const pin = (pinned?: boolean) => ana.context.request.post(`/api/posts/${first}/pin`, { data: { pinned } });
  await pin();
  expect(await (await pin(true)).json(), 'a lost answer, and the tap again').toEqual({ pinned: true });
  const options = async (list: string, id: number, name: string) => {
    await page.locator(`${list} [data-post-id="${id}"]`).getByRole('button', { name: 'Opções' }).click();
    await page.getByRole('button', { name }).click();
  };
  await page.goto('/');
  await options('#feed', first, 'Desfixar do perfil');
  await options('#feed', second, 'Fixar no perfil');
  await expect(page.getByText('Post fixado no seu perfil. 📌')).toBeVisible();

  await openLink(page, '/perfil');
  const cards = page.locator('#profile-posts article');
  await expect(cards.first()).toContainText('📌 Fixado no perfil');
  await options('#profile-posts', second, 'Excluir post');
  await page.getByRole('button', { name: 'Excluir definitivamente' }).click();
  await expect(page.getByRole('tab', { name: 'Posts' })).toHaveText('Posts 1');
  await page.getByRole('tab', { name: 'Comentários' }).click();
  await page.getByRole('tab', { name: 'Posts' }).click();
  await expect(cards).toHaveCount(1);
  await expect(cards).toHaveAttribute('data-post-id', String(first));
});

test('what happens elsewhere reaches the profile that one returns to', async ({ someone, account }) => {
  const [ana, beto, caio] = [await someone('Ana'), await account('Beto'), await account('Caio')];
  await beto.context.request.post(`/api/users/${caio.user.sub}/follow`);
  const post = await publish(beto, { body: 'De Beto' });
  const { page } = ana;
  const heading = page.locator('#profile-name');
  await page.goto(`/perfil?u=${beto.user.sub}`);
  await expect(page.getByText('De Beto')).toBeVisible();
  await openLink(page, `/perfil?u=${caio.user.sub}`);
  await expect(heading).toHaveText('Caio');
  await page.getByRole('button', { name: /Seguidores/ }).click();
  const people = page.getByRole('dialog', { name: 'Seguidores' });
  await people.getByRole('button', { name: 'Seguir Beto' }).click();
  await expect(people.getByRole('button', { name: 'Seguindo Beto' })).toBeVisible();
  await page.goBack();
  await expect(people).toBeHidden();
  await page.goBack();
  const follow = page.locator('#btn-follow-profile');
  await expect(follow).toHaveText('Seguindo ✓');
  await expect(page.getByRole('button', { name: /Seguidores/ })).toHaveText('1 Seguidores');

  // Whoever is blocked leaves the screen.
  await page.locator(`#profile-posts [data-post-id="${post}"]`).getByRole('button', { name: 'Opções' }).click();
  await page.getByRole('button', { name: 'Bloquear autor' }).click();
  await page.getByRole('dialog', { name: 'Bloquear esta pessoa?' }).getByRole('button', { name: 'Bloquear autor' }).click();
  await expect(page.getByText('Este perfil não está disponível.')).toBeVisible();
  await expect(follow).toBeHidden();

  // A picture and a save that take long neither draw over somebody else nor bring one back.
  await openLink(page, '/perfil');
  await page.getByRole('button', { name: 'Editar perfil' }).click();
  await page.getByLabel('Nome de exibição').fill('Ana Lima');
  let answer = () => {};
  const held = new Promise<void>((resolve) => (answer = resolve));
  await ana.context.route('**/api/upload', (route) => held.then(() => route.continue()));
  const buffer = await picture(200, 200);
  await page.locator('#profile-photo-file').setInputFiles({ name: 'foto.png', mimeType: 'image/png', buffer });
  await page.getByRole('form', { name: 'Editar perfil' }).getByRole('button', { name: 'Salvar' }).click();
  const address = `/perfil?u=%40${caio.user.username}`;
  await openLink(page, address);
  await expect(heading).toHaveText('Caio');
  answer();
  await expect(page.locator('#user-name')).toHaveText('Ana Lima');
  await expect(heading).toHaveText('Caio');
  await expect(page.locator('#profile-avatar')).toHaveText('C');
  expect(page.url()).toContain(address);
});

test('who drives for others has a work card in place of posts', async ({ someone, account }) => {
  const [ana, zeca] = [await someone('Ana'), await account('Zeca')];
  const { page } = ana;
  const trazi = { cidade: 'recife-pe', categoria: 'Carro', fundador: true, fundadorVaga: 7, nota: 4.5, corridas: 1280 };
  await page.route('**/api/profile?sub=*', async (route) => {
    const response = await route.fetch();
    await route.fulfill({ response, json: { ...(await response.json()), trazi } });
  });
  await page.goto(`/perfil?u=${zeca.user.sub}`);
  const card = page.locator('#profile-trabalho');
  await expect(card.getByRole('listitem')).toHaveText(['Carro', 'Recife', '★ Zidove rodazoza #7']);
  await expect(card).toContainText('4,5');
  await expect(card.getByRole('link', { name: 'Chamar no Trazi' })).toHaveAttribute('href', '/trazi');
  await expect(page.getByRole('tab')).toHaveCount(0);
  await expect(page.getByRole('button', { name: 'Seguir Zeca' })).toBeVisible();
  await page.goto('/perfil');
  await expect(card.getByRole('link', { name: 'Abrir painel do motorista' })).toBeVisible();
  await expect(page.getByRole('button', { name: '👣 Visitas' })).toBeHidden();
});
