import { cpSync, rmSync } from 'node:fs';
import { type Browser, type BrowserContext, type BrowserContextOptions, test as base, expect, type Page } from '@playwright/test';
import type { User } from '../../client/shell/records';
import { returningVisitorState } from './returning-visitor';
import { type Server, startServer } from './server';

/** A browser of somebody, with one page open. */
export interface Visitor {
  page: Page;
  context: BrowserContext;
}

export interface Person extends Visitor {
  user: User;
}

interface Town {
  /** Somebody with an account of their own, signed in, in a browser of their own. */
  someone(name: string, options?: BrowserContextOptions & { city?: string }): Promise<Person>;
  /** Somebody without an account. */
  guest(options?: BrowserContextOptions): Promise<Visitor>;
}

export const test = base.extend<Town & { town: Server & { folder: string }; demo: boolean }>({
  /** `test.use({ demo: true })` gives a file the filled demo town; without it the town is empty. */
  demo: [false, { option: true }],

  /** Each test has a town of its own: in a shared one, the people of earlier tests were still online and had taken the phone numbers. */
  town: async ({ demo }, use, info) => {
    const folder = info.outputPath('data');
    if (demo) cpSync(process.env.DEMO_TOWN as string, folder, { recursive: true });
    const server = await startServer({ DATA_DIR: folder, DEMO: demo ? '1' : '0', PUSH_LOCAL: '1' });
    await use({ ...server, folder });
    await server.stop();
    rmSync(folder, { recursive: true, force: true });
  },

  guest: async ({ browser, town }, use) => {
    const troubles: string[] = [];
    const visitors: Visitor[] = [];
    await use(async (options) => {
      const visitor = await visit(browser, town, troubles, options);
      visitors.push(visitor);
      return visitor;
    });
    // Nobody else closes them, and their pages would go on asking the server during all the tests that follow.
    await Promise.all(visitors.map(({ context }) => context.close()));
    expect(troubles, 'what pages complained about').toEqual([]);
  },

  someone: async ({ guest }, use) => {
    await use(async (name, { city = 'recife-pe', ...options } = {}) => {
      const visitor = await guest(options);
      const email = `${crypto.randomUUID()}@exemplo.com.br`;
      const data = { nome: name, cidade: city, estado: city.slice(-2), username: '', email, senha: 'segredo123' };
      const reply = await visitor.context.request.post('/api/auth/register', { data });
      expect(reply.ok(), await reply.text()).toBe(true);
      return { ...visitor, user: (await reply.json()).user };
    });
  },
});

/** Opens a browser whose pages may neither throw nor break the content policy. */
async function visit(browser: Browser, town: Server, troubles: string[], options?: BrowserContextOptions): Promise<Visitor> {
  const context = await browser.newContext({ baseURL: town.url, storageState: returningVisitorState(town.url), ...options });
  const page = await context.newPage();
  page.on('pageerror', (error) => troubles.push(String(error)));
  page.on('console', (message) => {
    if (/Content Security Policy|Trusted/i.test(message.text())) troubles.push(message.text());
  });
  return { page, context };
}

/** Fills the sign-in form as a person does, and presses Enter. */
export async function signIn(page: Page, login: string, password: string) {
  await page.getByRole('textbox', { name: 'Usuário ou e-mail' }).fill(login);
  await page.getByLabel('Senha', { exact: true }).fill(password);
  await page.getByLabel('Senha', { exact: true }).press('Enter');
}

/** Publishes something without tapping through the composer; gives its number. */
export async function publish({ context }: Person, post: object): Promise<number> {
  const reply = await context.request.post('/api/posts', { data: post });
  expect(reply.ok(), await reply.text()).toBe(true);
  return (await reply.json()).id;
}

/** Waits until the app's background worker stands between the page and the server. The browser has to allow one. */
export const workerReady = (page: Page) =>
  page.evaluate(async () => {
    await navigator.serviceWorker.ready;
    if (!navigator.serviceWorker.controller)
      await new Promise((resolve) => navigator.serviceWorker.addEventListener('controllerchange', resolve, { once: true }));
  });

export { expect };
