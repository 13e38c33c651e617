import AxeBuilder from '@axe-core/playwright';
import { expect, test } from './town';

test.use({ demo: true });

/** Screens as they are for everybody; each feature adds its own. */
const screens = ['/', '/post/300', '/entrar', '/cadastro', '/feira'];
const tags = ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa'];

for (const screen of screens) {
  for (const colorScheme of ['light', 'dark'] as const) {
    test(`everybody can read and reach everything on ${screen} (${colorScheme})`, async ({ guest, someone }) => {
      const found: string[] = [];
      for (const { page } of [await guest({ colorScheme }), await someone('Ana', { colorScheme, viewport: { width: 390, height: 844 } })]) {
        await page.goto(screen);
        await page.waitForLoadState('networkidle');
        const axe = new AxeBuilder({ page }).options({ rules: { 'target-size': { enabled: true } } }).withTags(tags);
        const { violations } = await axe.analyze();
        found.push(...violations.flatMap(({ id, nodes }) => nodes.slice(0, 3).map(({ target }) => `${id}: ${target}`)));
      }
      expect(found).toEqual([]);
    });
  }
}
