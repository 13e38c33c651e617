import { expect, test } from '../support/fixtures';
import { longestWait } from '../support/longest-wait';

test.use({ demo: true });

test('neither an address of countless parts nor a menu of blanks holds anybody else up', async ({ town, resident }) => {
  const { context } = await resident('loja');
  const menu = Array(66)
    .fill(`${'a'.repeat(100)}${' '.repeat(99)}1,11${' '.repeat(90)}x`)
    .join('\n');
  const requests = {
    address: () => context.request.get(`/api/trazi/quote?store=1&endereco=Rua do Sol 120${',a'.repeat(1500)}`),
    menu: () => context.request.post('/api/trazi/partner/menu/import', { data: { texto: menu } }),
  };
  for (const [name, request] of Object.entries(requests)) expect(await longestWait(town, request), name).toBeLessThan(2500);
});

test('a form with a photo is refused before it is parsed when anything else in it is large', async ({ resident }) => {
  const { context } = await resident('loja');
  const send = async (fields: object) =>
    (await context.request.post('/api/trazi/partner/menu/import', { data: { texto: 'Pão 1,00', ...fields } })).status();
  const photo = `data:image/jpeg;base64,${'A'.repeat(1_000_000)}`;
  expect(await send({ foto: photo }), 'no photo, but small enough').toBe(415);
  expect(await send({ foto: photo, values: Array(30_000).fill({}) })).toBe(413);
});
