import type { Page } from '@playwright/test';
import { bundle } from '../support/bundle';
import { expect, test } from '../support/fixtures';

type ModulesPage = typeof import('../../client/shell/boot/modules') & typeof import('../../client/conversations/calls/dial');

const addModules = async (page: Page) =>
  page.evaluate(
    await bundle(
      `import * as modules from './shell/boot/modules'; import { ligarVoz } from './conversations/calls/dial'; Object.assign(window, modules, { ligarVoz });`,
    ),
  );

const load = (page: Page, name: string) => page.evaluate((module) => (window as unknown as ModulesPage).garantirScript(module), name);

test('a feature comes once, when it is wanted, and a failed load is tried again', async ({ guest }) => {
  const { page } = await guest();
  const asked: string[] = [];
  const ran = () => page.evaluate('window.ran');
  await page.route(/\/(radio|trazi|voice|constructor)\.js/, (route) => {
    asked.push(route.request().url().replace(/^.*\//, ''));
    return asked.length < 3 ? route.abort() : route.fulfill({ contentType: 'text/javascript', body: 'window.ran = (window.ran ?? 0) + 1' });
  });
  await page.route('**/leaflet.js*', (route) => route.abort());
  await page.goto('/eventos');
  await page.evaluate(() => {
    document.documentElement.setAttribute('data-v-radio', 'abc');
    document.documentElement.removeAttribute('data-v-trazi');
  });
  await addModules(page);

  expect(await Promise.all([load(page, 'radio'), load(page, 'radio')])).toEqual([false, false]);
  expect(asked, 'at once under another address: the browser may have kept something else there').toEqual([
    'radio.js?v=abc',
    expect.stringMatching(/^radio\.js\?v=abc&again=/),
  ]);
  expect(await Promise.all([load(page, 'radio'), load(page, 'radio')])).toEqual([true, true]);
  expect(await load(page, 'radio')).toBe(true);
  expect(asked).toHaveLength(3);
  expect(await ran()).toBe(1);

  expect(await load(page, 'constructor')).toBe(false);
  expect(await load(page, 'trazi'), 'without the map library').toBe(true);
  const build = await page.evaluate(() => document.documentElement.dataset.build);
  expect(asked.at(-1)).toBe(`trazi.js?v=${build}`); // a page without a stamp for it

  await page.goto('/redefinir'); // a page without a state, because calls bring their own here
  await addModules(page);
  const call = () => page.evaluate(() => (window as unknown as ModulesPage).ligarVoz('u_1', 'Beto', null));
  expect(await call(), 'the module brought no calls').toBe(false);
  await page.evaluate(() => Object.assign(window, { Voz: { ligar: (...who: unknown[]) => Object.assign(window, { called: who }) } }));
  expect(await call()).toBe(true);
  expect(await page.evaluate('window.called')).toEqual(['u_1', 'Beto', null]);
});

test('a page that gets a script of a newer build starts afresh, once', async ({ guest }) => {
  const { page } = await guest();
  const newer = await bundle(`import { state } from './shell/state'; window.ran = state;`);
  await page.route('**/radio.js*', (route) => route.fulfill({ contentType: 'text/javascript', body: newer }));
  await page.goto('/eventos');
  await addModules(page);
  await Promise.all([page.waitForEvent('load'), load(page, 'radio').catch(() => {})]);

  await addModules(page);
  expect(await load(page, 'radio')).toBe(false);
  expect(await page.evaluate(() => 'ran' in window)).toBe(false);
});
