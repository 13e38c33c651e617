import type { Page } from '@playwright/test';
import { bundle } from '../support/bundle';
import { expect, test } from '../support/fixtures';

/** Opens a page with nothing but our styles, `body` and `script`. */
async function openWith(page: Page, body: string, script: string) {
  await page.route('**/controls', (route) =>
    route.fulfill({
      contentType: 'text/html',
      body: `<!doctype html><meta charset="utf-8"><link rel="stylesheet" href="/main.css">${body}`,
    }),
  );
  await page.goto('/controls');
  await page.evaluate(await bundle(script));
}

test('a list fails, is retried, pages to its end, and never shows the answer to a former call', async ({ guest }) => {
  const { page } = await guest();
  let failing = true;
  const slow = { release() {} };
  await page.route('**/items?*', async (route) => {
    const { name, from } = Object.fromEntries(new URL(route.request().url()).searchParams);
    if (name === 'lenta') await new Promise<void>((resolve) => (slow.release = resolve));
    if (failing) return route.abort();
    const items = name === 'vazia' ? [] : [0, 1].map((i) => `${name} ${Number(from) + i}`);
    await route.fulfill({ json: { items, next: items.length && Number(from) < 4 ? Number(from) + 2 : null } });
  });
  await openWith(
    page,
    '<main></main>',
    `import { html } from './shell/html';
     import { showList } from './shell/ui/list';
     window.show = async (name) => (window.list = await showList(document.querySelector('main'), {
       load: async (_signal, from = 0) => (await fetch('/items?name=' + name + '&from=' + from)).json(), // deaf to the signal
       row: (item) => html\`<a class="row" href="#">\${item}</a>\`,
       empty: 'Nada aqui.',
     }));`,
  );
  const rows = page.getByRole('link');
  const all = Array.from({ length: 6 }, (_, i) => `feira ${i}`);

  await page.evaluate(`show('feira')`);
  await expect(page.getByRole('main')).toContainText('Sem conexão');
  failing = false;
  await page.getByRole('button', { name: 'Tentar de novo' }).click();
  await expect(rows).toHaveText(all);
  await expect(page.getByRole('button')).toHaveCount(0);

  failing = true;
  await page.evaluate('list.refresh()');
  await expect(rows).toHaveText(all);

  failing = false;
  const asked = page.waitForRequest(/lenta/);
  await page.evaluate(`void (window.former = show('lenta'))`);
  await asked;
  await page.evaluate(`show('vazia')`);
  slow.release();
  await page.evaluate('former');
  await expect(page.getByRole('main')).toHaveText('Nada aqui.');
});

test('a refreshed list keeps its pages, has each row once, and pages on after a failure', async ({ guest }) => {
  const { page } = await guest();
  await openWith(
    page,
    '<main></main>',
    `import { html } from './shell/html';
     import { showList } from './shell/ui/list';
     window.items = ['a', 'b', 'c', 'd', 'e'];
     showList(document.querySelector('main'), {
       async load(_signal, from = 0) {
         if (window.failing) throw new Error('Fora do ar');
         return { items: items.slice(from, from + 2), next: from + 2 < items.length ? from + 2 : null };
       },
       row: (item) => html\`<p style="height: 200vh">\${item}</p>\`,
       empty: 'Nada aqui.',
     }).then((list) => (window.list = list));`,
  );
  const rows = page.getByRole('paragraph');
  const loadMore = () => page.getByRole('button', { name: 'Ver mais' }).dispatchEvent('click');

  await expect(rows).toHaveText([...'ab']);
  await page.evaluate('failing = true; list.refresh().then(() => (failing = false))');
  await loadMore();
  await expect(rows).toHaveText([...'abcd']);

  await page.evaluate(`items = [...'ab']; list.refresh()`);
  await expect(rows, 'the first page is as it was, and the second is gone').toHaveText([...'ab']);

  await page.evaluate(`items = [...'abcde']; list.refresh()`);
  await loadMore();
  await expect(rows).toHaveText([...'abcd']);
  await page.evaluate(`items[3] = 'x'; list.refresh()`);
  await expect(rows).toHaveText([...'abcx']);
  await loadMore();
  await expect(rows).toHaveText([...'abcxe']);
});

test('tabs follow the arrow keys, skip a hidden one and show their panel', async ({ guest }) => {
  const { page } = await guest();
  const ids = ['a', 'b', 'c'];
  await openWith(
    page,
    `<div class="tabs">${ids.map((id) => `<button data-tab="${id}" aria-controls="${id}" ${id === 'b' ? 'hidden' : ''}>${id}</button>`).join('')}</div>
     ${ids.map((id) => `<p id="${id}">Painel ${id}</p>`).join('')}`,
    `import { tabs } from './shell/ui/tabs';
     window.picked = [];
     tabs(document.querySelector('.tabs'), (id) => picked.push(id))('a');`,
  );
  await page.keyboard.press('Tab');
  for (const [key, id] of Object.entries({ ArrowRight: 'c', Home: 'a', ArrowLeft: 'c' })) {
    await page.keyboard.press(key);
    await expect(page.getByRole('tab', { selected: true })).toBeFocused();
    await expect(page.getByRole('tabpanel')).toHaveText(`Painel ${id}`);
  }
  expect(await page.evaluate('picked')).toEqual(['c', 'a', 'c']);
});

test('a sheet that asks for a text takes no blank one, and gives null when dismissed', async ({ guest }) => {
  const { page } = await guest();
  await openWith(
    page,
    '<p>Página',
    `import { askText } from './shell/sheet';
     window.answers = [];
     window.ask = () => void askText('Motivo da denúncia', { confirm: 'Denunciar' }).then((answer) => answers.push(answer));`,
  );
  const field = page.getByRole('textbox', { name: 'Motivo da denúncia' });
  await page.evaluate('ask()');
  await expect(field).toBeFocused();
  for (const text of ['  ', 'É golpe']) {
    await field.fill(text);
    await field.press('Enter');
  }
  await expect.poll(() => page.evaluate('answers')).toEqual(['É golpe']);
  await page.evaluate('ask()');
  await field.fill('Deixa pra lá');
  await page.getByRole('button', { name: 'Fechar' }).click();
  await expect.poll(() => page.evaluate('answers')).toEqual(['É golpe', null]);
});
