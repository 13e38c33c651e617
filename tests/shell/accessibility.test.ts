import AxeBuilder from '@axe-core/playwright';
import type { Page } from '@playwright/test';
import { expect, test } from '../support/fixtures';

test.use({ demo: true });

/** Screens as they are for everybody; each feature adds its own. */
const screens = ['/', '/post/300', '/entrar', '/cadastro', '/feira', '/cidade/recife-pe', '/devu-vave', '/grupos', '/configuracoes'];

/** What people open on the first screen, and how; false for who does not get there. */
const openings: Record<string, (page: Page) => Promise<unknown>> = {
  'in the search': async (page) => {
    await page.getByRole('button', { name: 'Buscar na Voralê' }).click();
    for (const section of await page.getByRole('search').locator('summary').all()) await section.click();
  },
  'among the results': async (page) => {
    await page.getByRole('button', { name: 'Buscar na Voralê' }).click();
    await page.getByRole('searchbox').fill('mar');
    await page.getByRole('search').getByRole('article').first().waitFor();
  },
  'on the way to the app': async (page) => {
    await page.goto('/?baixar=app');
    await page.getByRole('dialog', { name: 'Instalar o App Voralê' }).waitFor();
  },
  'in the tour': async (page) => {
    await page.addInitScript(() => localStorage.removeItem('vorale.tour.v1.praca'));
    await page.goto('/');
    await page.getByRole('button', { name: 'Ir para o passo 2' }).click();
  },
  'in the notices': async (page) => {
    const bell = page.getByRole('button', { name: /^Notificações/ });
    if (!(await bell.isVisible())) return false;
    await bell.click();
    return page.getByRole('switch', { name: 'Avisos neste aparelho' }).waitFor();
  },
  'in the column': async (page) => {
    const opens = page.getByRole('button', { name: 'Quem está por aqui' });
    if (await opens.isVisible()) await opens.click(); // on a wide screen it is there
  },
  'in the composer': async (page) => {
    if (!(await openComposer(page))) return false;
    for (const name of ['Estou procurando', 'Enquete', 'Onde']) await page.getByRole('button', { name }).click();
    return true;
  },
  'where posts are shared': async (page) => {
    await page.getByRole('article').getByRole('button', { name: 'Compartilhar' }).first().click();
    await page.getByRole('dialog').waitFor();
  },
  'in a story': async (page) => {
    const card = page.getByRole('button', { name: /^Ver foto de/ }).first();
    await card.click();
    await page.getByRole('button', { name: 'Pausar' }).click(); // else it moves on while it is looked at
  },
  'while posting a story': async (page) => {
    const starts = page.getByRole('button', { name: '+ Adicionar foto (0/4)' });
    if (!(await starts.isVisible())) return false;
    const chooser = page.waitForEvent('filechooser');
    await starts.click();
    await page.getByRole('button', { name: 'Escolher foto' }).click();
    await (await chooser).setFiles('docs/vorale.webp');
    return page.getByRole('dialog', { name: 'Postar para o Vovovo' }).waitFor();
  },
  'in the camera': async (page) => {
    const starts = page.getByRole('button', { name: '+ Adicionar foto (0/4)' });
    if (!(await starts.isVisible())) return false;
    await starts.click();
    await page.getByRole('button', { name: 'Tirar foto agora' }).click();
    await page.getByRole('button', { name: 'Golden Glow' }).click();
    return true;
  },
  'around a photo': async (page) => {
    if (!(await openComposer(page))) return false;
    await page.locator('#composer input[type=file]').setInputFiles('docs/vorale.webp');
    await page.getByRole('dialog', { name: 'Enquadrar foto' }).waitFor();
    return true;
  },
  'in a room': async (page) => {
    await page.goto('/grupos/1');
    const choice = page.getByRole('button', { name: 'Entrar com meu perfil' });
    await choice.or(page.getByLabel('Apelido')).first().waitFor();
    if (!(await choice.isVisible())) return; // guests are asked for a nickname: that is what they see
    await choice.click();
    await page.getByRole('button', { name: 'Denunciar' }).last().click();
    await page.getByRole('button', { name: 'Emojis' }).click();
  },
  'in a conversation': async (page) => {
    const { contacts } = await (await page.request.get('/api/dm/contacts?q=marina')).json();
    if (!contacts) return false;
    const { convId } = await (await page.request.post('/api/conversations', { data: { sub: contacts[0].sub } })).json();
    await page.goto(`/devu-vave/${convId}`);
    await page.getByRole('textbox', { name: 'Mensagem' }).fill('Oi, Marina!');
    await page.getByRole('textbox', { name: 'Mensagem' }).press('Enter');
    await page.getByRole('button', { name: 'Responder' }).click();
    for (const name of ['Respostas rápidas', 'Emojis']) await page.getByRole('button', { name }).first().click();
    return true;
  },
};

/** Guests are invited to join instead. */
async function openComposer(page: Page) {
  const text = page.getByLabel('Sua publicação');
  if (await text.isDisabled()) return false;
  await text.click();
  return true;
}

const tags = ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa'];

for (const place of [...screens, ...Object.keys(openings)]) {
  for (const colorScheme of ['light', 'dark'] as const) {
    test(`everybody can read and reach everything ${place.replace(/^\//, 'on /')} (${colorScheme})`, async ({ guest, someone }) => {
      const found: string[] = [];
      for (const { page } of [await guest({ colorScheme }), await someone('Ana', { colorScheme, viewport: { width: 390, height: 844 } })]) {
        await page.goto(openings[place] ? '/' : place);
        await page.waitForLoadState('networkidle');
        if ((await openings[place]?.(page)) === false) continue;
        await page.waitForLoadState('networkidle');
        const axe = new AxeBuilder({ page });
        if (openings[place]) axe.exclude('#feed'); // it was looked at on "/", and takes the longest
        if (colorScheme === 'dark')
          axe.withRules('color-contrast'); // the rest is the same by night
        else axe.options({ rules: { 'target-size': { enabled: true } } }).withTags(tags);
        const { violations } = await axe.analyze();
        found.push(...violations.flatMap(({ id, nodes }) => nodes.slice(0, 3).map(({ target }) => `${id}: ${target}`)));
      }
      expect(found).toEqual([]);
    });
  }
}
