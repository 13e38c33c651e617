import { expect, test } from '@playwright/test';
import { checkPassword, hashPassword } from '../../server/accounts/passwords';

test('a password opens only its own account', async () => {
  const kept = await hashPassword('maré ☂ cheia');
  expect(kept).not.toContain('maré');
  expect(await hashPassword('maré ☂ cheia')).not.toBe(kept);

  const table: [typed: string, kept: string, opens: boolean][] = [
    ['maré ☂ cheia', kept, true],
    ['mare\u0301 ☂ cheia', kept, true], // the same letter, from a keyboard that sends its accent apart
    ['Maré ☂ cheia', kept, false],
    ['maré ☂ cheia ', kept, false],
    ['', kept, false],
    ['', '', false],
    ['maré ☂ cheia', '', false],
    ['maré ☂ cheia', 'rasgado', false],
  ];
  for (const [typed, stored, opens] of table) expect(await checkPassword(typed, stored), `"${typed}"`).toBe(opens);
});
