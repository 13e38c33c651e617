import { expect, test } from '@playwright/test';
import { importServer } from './in-process';

test('a password opens only its own account, whatever it cost when it was set', async () => {
  await importServer();
  const { checkPassword, hashPassword, isCheap } = await import('../../server/accounts/passwords');
  const kept = await hashPassword('maré ☂ cheia');
  expect(kept).not.toContain('maré');
  expect(await hashPassword('maré ☂ cheia')).not.toBe(kept);
  const [cost = '', ...rest] = kept.split('.');
  const old = '1sgtKl4PCAZQL6u-Tjw9qg.71kdvZqaCWfINCzS2gfiLLoiMXF9Jmu-Ijgh0GqZrKw';

  const table: [typed: string, kept: string, opens: boolean][] = [
    ['maré ☂ cheia', kept, true],
    ['mare\u0301 ☂ cheia', kept, true], // the same letter, from a keyboard that sends its accent apart
    ['Maré ☂ cheia', kept, false],
    ['maré ☂ cheia ', kept, false],
    ['', kept, false],
    ['', '', false],
    ['maré ☂ cheia', '', false],
    ['maré ☂ cheia', 'rasgado', false],
    ['maré ☂ cheia', [Number(cost) + 1, ...rest].join('.'), false],
    ['maré ☂ cheia', old, true], // from before the cost stood beside the salt
    ['maré alta', old, false],
  ];
  for (const [typed, stored, opens] of table) expect(await checkPassword(typed, stored), `"${typed}"`).toBe(opens);
  expect([kept, `1.${rest.join('.')}`].map(isCheap)).toEqual([false, true]);
});
