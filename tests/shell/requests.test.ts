import { bundle } from '../support/bundle';
import { expect, publish, test, type Visitor } from '../support/fixtures';

/** Opens a page that holds nothing but the request functions and `poll`. */
async function openBarePage({ page }: Visitor) {
  await page.route('**/bare', (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }));
  await page.goto('/bare');
  await page.evaluate(
    await bundle(
      `import * as request from './shell/request'; import { poll } from './shell/net/poll'; import { sendChanges } from './shell/ui/submit'; Object.assign(window, request, { poll, sendChanges });`,
    ),
  );
  return page;
}

test('no refusal passes for a success', async ({ guest }) => {
  const page = await openBarePage(await guest());
  const table: [status: number, body: string, typed: unknown, plain: unknown][] = [
    [200, '{"id":1}', { id: 1 }, { id: 1 }],
    [200, '{"error":"Esgotou."}', 'Esgotou.', { error: 'Esgotou.' }],
    [401, '{"error":"Entre."}', 'Entre.', { unauthorized: true }],
    [404, '<h1>?</h1>', 'Erro 404', 'Erro 404'],
    [502, '<h1>?</h1>', 'Sem conexão com a Voralê. Tente de novo.', 'Sem conexão com a Voralê. Tente de novo.'],
  ];
  for (const [status, body, typed, plain] of table) {
    await page.route('**/api/x', (route) => route.fulfill({ status, body }));
    const calls = `[get('/api/x'), post('/api/x', {}), upload('/api/x', new Blob(['a'])), api('/api/x')]`;
    const outcomes = await page.evaluate(`Promise.all(${calls}.map((call) => call.catch(failureText)))`);
    expect(outcomes, `${status} ${body}`).toEqual([typed, typed, typed, plain]);
  }
});

test('a poll never overlaps, survives a failure, catches up and ends with its signal', async ({ guest }) => {
  const visitor = await guest();
  await visitor.page.clock.install();
  const page = await openBarePage(visitor);
  await page.evaluate(`
    window.runs = [];
    window.view = new AbortController();
    void poll(() => new Promise((resolve, reject) => runs.push({ resolve, reject })), { everyMs: 60000, signal: view.signal });`);
  const steps: [action: string, waitMs: number, runs: number][] = [
    [`dispatchEvent(new Event('online')); dispatchEvent(new Event('online'))`, 200_000, 1],
    [`runs[0].resolve()`, 0, 2],
    [`runs[1].reject(new Error())`, 30_000, 2],
    ['', 30_000, 3],
    [`runs[2].resolve()`, 0, 3],
    [`document.dispatchEvent(new Event('visibilitychange'))`, 0, 4],
    [`view.abort(); runs[3].resolve(); dispatchEvent(new Event('online'))`, 200_000, 4],
  ];
  for (const [action, waitMs, runs] of steps) {
    await page.evaluate(action);
    await page.clock.runFor(waitMs);
    expect(await page.evaluate('runs.length'), action).toBe(runs);
  }
});

test('a tap that is repeated because it failed is the same wish, and everything else is a new one', async ({ guest }) => {
  const page = await openBarePage(await guest());
  const keys: Record<string, string[]> = { '/api/file': [], '/api/order': [] };
  let answers: number[] = [];
  await page.route('**/api/*', async (route) => {
    const request = route.request();
    keys[new URL(request.url()).pathname]?.push(await request.headerValue('idempotency-key').then(String));
    const status = answers.shift() ?? 200;
    await (status ? route.fulfill({ status, body: '{}' }) : route.abort());
  });
  const tap = (control: string, statuses: number[]) => {
    answers = statuses;
    return page.evaluate(`asOneWish(${control}, async () => { await post('/api/file'); await post('/api/order'); }).catch(() => {})`);
  };
  await page.evaluate(`window.buy = document.createElement('button'); window.again = document.createElement('button');`);
  await tap('buy', [200, 0]); // the answer is lost
  await tap('buy', [200, 502]);
  await tap('buy', [200, 200]);
  await tap('buy', [200, 200]);
  await tap('again', [200, 0]);
  const wishes = Object.values(keys).map((sent) => sent.map((key) => sent.indexOf(key)));
  expect(wishes).toEqual([
    [0, 0, 0, 3, 4],
    [0, 0, 0, 3, 4],
  ]);

  keys['/api/order'] = [];
  const say = (texts: string[], statuses: number[] = []) => {
    answers = statuses;
    const posts = `async () => { for (const text of ${JSON.stringify(texts)}) await post('/api/order', { text }); }`;
    return page.evaluate(`asOneWish(window.chat ??= document.createElement('button'), ${posts}).catch(() => {})`);
  };
  await say(['Oi'], [0]);
  await say([]); // nothing was sent, such as for an empty field
  await say(['Oi'], [0]);
  await say(['Tudo bem?']);
  await say(['Oi', 'Oi']);
  expect(keys['/api/order'].map((key) => keys['/api/order']?.indexOf(key))).toEqual([0, 0, 2, 3, 4]);
});

test('a form that changes something sends what was touched, and only once', async ({ guest }) => {
  const page = await openBarePage(await guest());
  await page.setContent(`<form><input name="title" value="Bicicleta"><textarea name="body">Azul</textarea><input name="price" value="520">
    <select name="city"><option>Recife<option selected>Olinda</select><input type="checkbox" name="on" checked></form>`);
  const save = (meanwhile = '') =>
    page.evaluate(`sendChanges(document.forms[0], (form) => ({ cents: form.price.value * 100, title: form.title.value, body: form.body.value,
      city: form.city.value, on: form.on.checked }), async (changes) => { const [form] = document.forms; ${meanwhile}; return changes; }).catch(() => {})`);
  expect(await save()).toEqual({});
  await page.getByRole('textbox').nth(1).fill('Verde');
  await page.getByRole('checkbox').uncheck();
  expect(await save()).toEqual({ body: 'Verde', on: false });
  await page.getByRole('combobox').selectOption('Recife');
  expect(await save()).toEqual({ city: 'Recife' });
  await page.getByRole('textbox').nth(1).fill('Azul');
  expect(await save()).toEqual({ body: 'Azul' });

  await page.getByRole('combobox').selectOption('Olinda');
  expect(await save(`throw form.title.value = 'Typed meanwhile'`)).toBeUndefined();
  expect(await save(`form.title.value = 'Typed later'`)).toEqual({ title: 'Typed meanwhile', city: 'Olinda' });
  expect(await save()).toEqual({ title: 'Typed later' });

  // The answer is lost, so the price may hold by now: the one before is a change.
  await page.getByRole('textbox').nth(2).fill('52');
  expect(await save(`throw new TypeError()`)).toBeUndefined();
  await page.getByRole('textbox').nth(2).fill('520');
  expect(await save()).toEqual({ cents: 52000 });
  expect(await save()).toEqual({});
});

test('whoever comes back to the app sees what is new, and not what the browser kept', async ({ someone }) => {
  const [ana, beto] = [await someone('Ana'), await someone('Beto')];
  await publish(beto, { body: 'Chegou ontem', city: 'todas' });
  await ana.page.goto('/');
  await expect(ana.page.getByText('Chegou ontem')).toBeVisible();
  await ana.page.goto('/privacidade');
  await publish(beto, { body: 'Acabou de chegar', city: 'todas' });
  await ana.page.goBack();
  await expect(ana.page.getByText('Acabou de chegar')).toBeVisible();
});
