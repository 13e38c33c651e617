import { cpSync } from 'node:fs';
import Database from 'better-sqlite3';
import { expect, test } from '../support/fixtures';
import { startServer } from '../support/server';

/** Each feature adds the addresses at which its texts are read. */
const addresses = [
  '/',
  '/configuracoes',
  '/post/300',
  '/post/299',
  '/post/1',
  '/entrar',
  '/cadastro',
  '/perfil',
  '/feira',
  '/cidade/recife-pe',
  '/devu-vave',
  '/devu-vave/1',
  '/grupos',
  '/grupos/1',
  '/grupos/4',
];

/** Fields that the system fills by itself; every other text in the store may come from a person. */
const OWN =
  /^(id|city|state|kind|mime|password|badge|gender|permissions|media_type|status|.*_sub|.*_key|likers|voters|accounts|current|file|tipo|members|admins|sub|invited_by|answer)$/;
const ADDRESSES = /^(picture|images|video_poster|link)$/;

const EVIL = `"'><img src=x onerror="window.ran=1"><script>window.ran=1</script>`;

function poison(value: unknown, field = ''): unknown {
  if (OWN.test(field)) return value;
  if (typeof value === 'string') return ADDRESSES.test(field) ? `javascript:window.ran=1//${EVIL}` : EVIL + value;
  if (Array.isArray(value)) return value.map((entry) => poison(entry, field));
  if (value && typeof value === 'object')
    return Object.fromEntries(Object.entries(value).map(([name, entry]) => [name, poison(entry, name)]));
  return value;
}

test('no text that somebody typed ever runs', async ({ browser }) => {
  test.slow(); // it opens every screen twice
  const draft = test.info().outputPath('draft');
  cpSync(process.env.DEMO_TOWN as string, draft, { recursive: true });
  const store = new Database(`${draft}/vorale.db`);
  const rows = store.prepare("SELECT * FROM records WHERE collection NOT IN ('demo', 'media')").all() as {
    collection: string;
    id: string;
    record: string;
  }[];
  const write = store.prepare('UPDATE records SET record = ? WHERE collection = ? AND id = ?');
  for (const { collection, id, record } of rows) {
    const handle = collection === 'accounts' && JSON.parse(record).username;
    const changed = poison(JSON.parse(record)) as object;
    write.run(JSON.stringify(handle ? { ...changed, username: handle } : changed), collection, id);
  }
  store.close();
  // A server wants the file for itself, and this process holds on to it for longer than it says.
  const folder = test.info().outputPath('town');
  cpSync(draft, folder, { recursive: true });

  const server = await startServer({ DATA_DIR: folder });
  for (const login of [null, 'marina']) {
    const context = await browser.newContext({ baseURL: server.url });
    if (login) expect((await context.request.post('/api/auth/login', { data: { login, senha: 'vorale123' } })).ok()).toBe(true);
    await context.addInitScript(() => localStorage.setItem('vorale_sala_1', '{"modo":"perfil"}')); // straight to what people said there
    const page = await context.newPage();
    const complaints: string[] = [];
    page.on('console', (message) => /Content Security Policy/.test(message.text()) && complaints.push(message.text()));
    for (const address of addresses) {
      await page.goto(address);
      await page.waitForLoadState('networkidle');
      expect(await page.evaluate(() => 'ran' in window), address).toBe(false);
    }
    await page.goto('/');
    await page.getByRole('button', { name: 'Buscar na Voralê' }).click();
    await page.getByRole('searchbox').fill('onerror');
    await expect(page.getByRole('search').getByRole('article').first()).toContainText('<img src=x');
    await page.keyboard.press('Escape');
    expect(await page.evaluate(() => 'ran' in window), 'what a search found').toBe(false);
    await expect(page.getByRole('article').first()).toContainText('<script>window.ran=1</script>'); // shown as typed
    expect(complaints).toEqual([]);
    await context.close();
  }
  await server.stop();
});
