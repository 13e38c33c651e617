import type { FeedPage } from '../../client/feed/records';
import type { FlashClip } from '../../client/flash/records';
import { expect, signIn, test } from '../support/fixtures';

test.use({ demo: true });

test('a guest reads the first posts, is asked to join, and may read on', async ({ guest }) => {
  const { page } = await guest();
  await page.goto('/');
  const posts = page.locator('#feed > [data-post-id]');
  const wall = page.getByRole('region', { name: 'Gostou do que está rolando na sua cidade?' });
  await expect(wall).toBeVisible();
  await expect(posts).toHaveCount(8);
  await expect(page.getByRole('region', { name: 'Acontecendo agora' }).getByRole('link')).toHaveCount(4);

  await wall.getByRole('button', { name: 'Ver mais um pouco' }).click();
  await expect.poll(() => posts.count()).toBeGreaterThan(8);
  await expect(wall).toBeHidden();
  await page.reload();
  await expect(wall).toBeVisible();
});

test('the photo, film or sound of every post opens for a guest', async ({ guest }) => {
  const { request } = (await guest()).context;
  const refused: string[] = [];
  for (let cursor: string | null = ''; cursor !== null; ) {
    const { posts, nextCursor }: FeedPage = await (await request.get(`/api/feed?limit=50&cursor=${cursor}`)).json();
    expect(posts).not.toHaveLength(0);
    for (const { image_r2_key: key } of posts)
      if (key && !(await request.head(`/media/${encodeURIComponent(key)}`)).ok()) refused.push(key);
    cursor = nextCursor;
  }
  expect(refused).toEqual([]);
});

test('who wants to take part is invited, and may stay where they are', async ({ guest, account }) => {
  const { user } = await account('Ana');
  const { page } = await guest({ viewport: { width: 390, height: 800 } });
  await page.goto('/feira?q=rede');
  const invitation = page.getByRole('dialog', { name: 'Publique para a sua cidade' });
  const publish = () => page.getByRole('link', { name: 'Publicar' }).click();
  await publish();
  await invitation.getByRole('button', { name: 'Continuar olhando por enquanto' }).click();
  await expect(invitation).toBeHidden();
  await publish();
  await expect(invitation).toBeVisible();
  await page.goBack();
  await expect(invitation).toBeHidden();
  await expect(page).toHaveURL('/feira?q=rede');

  await publish();
  await invitation.getByRole('link', { name: 'Já tenho conta · Entrar' }).click();
  await signIn(page, user.email, 'segredo123');
  await expect(page).toHaveURL('/feira?q=rede');
});

test('the videos above the feed are of the city, or of the whole country where it has too few', async ({ guest }) => {
  const clip = (id: number, counts: Partial<FlashClip>) => ({
    id,
    video: '',
    author_name: 'Ana',
    caption: '',
    likes: 0,
    visualizacoes: 0,
    ...counts,
  });
  const country = [clip(1, { visualizacoes: 1200, likes: 3 }), clip(2, { likes: 5 }), clip(3, {}), clip(4, {})];
  const table: [near: number | null, shown: string[]][] = [
    [2, ['👁 1,2 mil', '❤ 5', '⚡ Rivir', '⚡ Rivir']],
    [3, ['👁 7', '👁 7', '👁 7']],
    [null, []], // the server fails
  ];
  for (const [near, shown] of table) {
    const { page, context } = await guest();
    await context.addInitScript(() => localStorage.setItem('vorale.cidade', '{"city":"olinda-pe"}'));
    await context.route('**/api/flash?*', (route) => {
      if (near === null) return route.abort();
      const inCity = route.request().url().includes('city=olinda-pe');
      return route.fulfill({ json: { flashes: inCity ? Array.from({ length: near }, (_, i) => clip(i, { visualizacoes: 7 })) : country } });
    });
    const asked = page.waitForRequest('**/api/flash?*');
    await page.goto('/');
    await asked;
    const rail = page.getByRole('region', { name: 'Rivir ao vivo' });
    if (shown.length) await expect(rail.locator('.counter')).toHaveText(shown);
    else await expect(rail).toBeHidden();
  }
});
