import type { Page } from '@playwright/test';
import { documents } from '../../client/shell/boot/documents';
import { noticeAddress } from '../../common/notices';
import { expect, test } from '../support/fixtures';

test.use({ demo: true });

/** Where notices and pushes lead that name no single thing. */
const NOTICES = (['order', 'hire', 'ride', 'delivery', 'offer', 'store', 'service', ''] as const).map((entity) =>
  noticeAddress({ kind: 'dating_match', entity, entity_id: 1, actor_sub: '', text: '' }),
);

/** Documents of their own, files and sign-ins through others have tests of their own. */
const leavesPage = (address: string) => documents.test(address) || /^\/(\/|api\/|auth\/|media\/)/.test(address);

/** Addresses that differ only in which thing they name are of one kind. */
function kindOf(address: string) {
  const { pathname, searchParams, hash } = new URL(address, 'http://town');
  return [pathname.replace(/\/[^/]*\d[^/]*/g, '/#'), ...searchParams.keys(), hash && '#'].join(' ');
}

const linksOn = (page: Page) => page.locator('a[href^="/"]').evaluateAll((links) => links.map((link) => link.getAttribute('href') ?? ''));

/** Follows a link to the address, and resolves when its view has taken the place of the last one. */
async function follow(page: Page, address: string) {
  const before = await page.evaluate((to) => {
    if (new URL(to, location.href).href === location.href) return -1; // a view before has led here
    const link = document.body.appendChild(Object.assign(document.createElement('a'), { href: to }));
    link.click();
    link.remove();
    return Number(history.state?.entry ?? 0);
  }, address);
  await page.waitForFunction((entry) => history.state?.entry > entry, before);
}

/** What people read in the views on screen, without the options of closed fields. */
async function readView(page: Page) {
  const views = page.locator('main > section, #entrar-page').filter({ visible: true });
  const options = await views.locator('select').allInnerTexts();
  return options.reduce((text, list) => text.replace(list, ''), (await views.allInnerTexts()).join('\n'));
}

for (const handle of ['marina', null]) {
  test(`every link of the app leads to something, for ${handle ? 'a member' : 'a guest'}`, { tag: '@long' }, async ({
    resident,
    guest,
  }) => {
    test.slow();
    const { page } = await (handle ? resident(handle) : guest());
    await page.goto('/');
    const discover = page.getByRole('complementary', { name: 'Na cidade' }).locator('[data-secao]');
    await expect(discover.first()).toBeVisible();
    for (const section of await discover.all()) {
      await section.locator('summary').click();
      await expect(section.locator('a, p').first()).not.toHaveText('Carregando…'); // one asks where the device is
    }
    if (handle) {
      await page.getByRole('button', { name: /^Notificações/ }).click();
      await expect(page.getByRole('dialog', { name: 'Notificações' }).getByRole('link').first()).toBeVisible();
      await page.keyboard.press('Escape');
    }

    const waiting = ['/feira', ...NOTICES, ...(await linksOn(page))];
    const seen = new Set<string>();
    for (const address of waiting) {
      const kind = kindOf(address);
      if (!address || seen.has(kind) || leavesPage(address) || (handle && /^\/(entrar|cadastro)/.test(address))) continue;
      seen.add(kind);
      await test.step(address, async () => {
        await follow(page, address);
        await expect.poll(() => readView(page), address).toMatch(/^(?!.*(Carregando|Abrindo)).*\p{L}{3}/su);
        await expect(page.locator('#view-failure'), address).toBeHidden();
        expect.soft(await readView(page), address).not.toMatch(/não (está|existe) mais|não encontrad[oa]/i);
        waiting.push(...(await linksOn(page)));
      });
    }
    expect(seen.size, 'kinds of addresses').toBeGreaterThan(30);
  });
}

test('whoever follows a link to what is gone is told so, member or guest', async ({ resident, guest }) => {
  const gone = {
    '/?post=999999': 'Esta publicação não está mais aqui.',
    '/post/999999': 'Publicação não encontrada.',
    '/flash?v=999999': 'Este vídeo não está mais aqui.',
    '/debate?d=ABCDEF': 'Este debate não existe mais.',
    '/perfil?sub=u_0': 'Este perfil não está disponível.',
    '/organizador/ninguem': 'Organizador não encontrado.',
    '/grupos/999999': 'Sala não encontrada.',
    '/anuncio/999999': 'Este anúncio não está mais na Feira.',
    '/loja/u_0': 'Loja não encontrada.',
    '/eventos?id=999999': 'Este evento não está aqui agora.',
    '/ingresso/ABCDEF': 'Este ingresso não existe.',
    '/checkin/abcdef': 'Check-in não encontrado.',
    '/portaria/999999?k=x': 'Este link da portaria não vale mais.',
    '/profissionais?id=999999': 'Este anúncio não está mais aqui.',
    '/cidade/atlantida-pe': 'Essa cidade ainda não está na rede.',
  };
  const people = [
    { ...(await resident('marina')), conversation: 'Esta conversa não está mais aqui.' },
    { ...(await guest()), conversation: 'Entre para conversar' },
  ];
  for (const { page, conversation } of people) {
    await page.goto('/feira');
    for (const [address, text] of Object.entries({ ...gone, '/devu-vave/999999': conversation })) {
      await follow(page, address);
      // A post is asked for after the feed's first page, which it may be part of.
      await expect(page.getByText(text).filter({ visible: true }).first(), address).toBeVisible();
    }
  }
});

test('a link in a conversation opens what is no part of the app beside it', async ({ resident, town }) => {
  const { page } = await resident('marina');
  const caio = await resident('caio');
  const { convId } = await (await page.request.post('/api/conversations', { data: { sub: caio.user.sub } })).json();
  for (const [path, title] of [
    ['/loja/tempero-da-nair', /Tempero da Nair/],
    ['/estudio/?sala=AB12CD', /Estúdio/],
  ] as const) {
    const link = new URL(path, town.url).href;
    await page.request.post(`/api/conversations/${convId}/messages`, { data: { body: link } });
    await page.goto(`/devu-vave/${convId}`);
    const opened = page.waitForEvent('popup');
    await page.getByRole('link', { name: link }).last().click();
    await expect(await opened).toHaveURL(link);
    await expect(await opened).toHaveTitle(title);
  }
});
