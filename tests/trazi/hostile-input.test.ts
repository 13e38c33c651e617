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
