import { expect, test } from '@playwright/test';

type Thing = { id: number; n: unknown; likers: string[] };

test('what a write changes is kept whole, or not at all', async () => {
  process.env.DATA_DIR = test.info().outputPath('data');
  const { Collection, inOneWrite, takeBack } = await import('../../server/core/store');
  const things = new Collection<Thing>('things');
  /** What a server finds that starts now. */
  const kept = () => new Collection<Thing>('things');

  const [one, two] = await inOneWrite(() => [1, 2].map((n) => things.add({ n, likers: [] })) as [Thing, Thing]);
  const before = structuredClone(things.all());
  const change = () => {
    one.likers.push('ana'); // a list inside a record is the same list
    things.change(one, { n: 'changed' });
    things.remove(two.id);
    things.add({ n: 3, likers: [] });
  };
  await inOneWrite(() => {
    change();
    takeBack(); // refused
  });
  expect(things.all()).toEqual(before);
  const unwritable = inOneWrite(() => {
    change();
    things.add({ n: 1n, likers: [] });
  });
  await expect(unwritable).rejects.toThrow();
  expect(things.all()).toEqual(before);
  expect(kept().all()).toEqual(before);

  // Whoever got the record before that still changes the one that counts, also after the write that it began in.
  await inOneWrite(() => void setTimeout(() => things.change(one, { n: 'late' })));
  await expect.poll(() => kept().get(one.id)?.n).toBe('late');

  things.remove(two.id); // its old links must not lead to something new
  expect(kept().add({ n: 3, likers: [] }).id).toBeGreaterThan(two.id);
});
