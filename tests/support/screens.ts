import { readFileSync } from 'node:fs';
import { dirname } from 'node:path';
import type { BrowserContextOptions, Locator, Page } from '@playwright/test';
import type { NodeResult, RunOptions } from 'axe-core';
import { expect, type Town, test } from './fixtures';
import { HOSTILE } from './hostile';

/** A view, sheet or panel, and the way to it in the demo town. */
export interface Screen {
  name: string;
  /** The handle of who looks; "marina" unless given, null for a guest. */
  as?: string | null;
  /** The address to start from; "/" unless given. */
  at?: string;
  /** Runs before the page is loaded. */
  prepare?(page: Page, town: Town): Promise<unknown>;
  /** The taps that lead from the address to the screen. */
  open?(page: Page, town: Town): Promise<unknown>;
  /** The element that holds the screen, or its selector. The checks cover what is in it. */
  root: string | ((page: Page) => Locator);
  /**
   * The hostile marker must be found in the screen's text. "attributes" where people's words stand only in labels and
   * fields; false for a screen that shows nothing that a person wrote.
   */
  userText?: 'attributes' | false;
  /** For what only a wide window has. */
  desktop?: true;
  options?: BrowserContextOptions;
}

const PHONE = { width: 390, height: 844 };
const NARROW_PHONE = { width: 320, height: 640 };
const DESKTOP = { width: 1280, height: 800 };
const AXE = readFileSync('node_modules/axe-core/axe.min.js', 'utf8');
/** Colours are all that a theme changes. */
const RULES: Record<'light' | 'dark', RunOptions> = {
  light: {
    runOnly: ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa'],
    rules: { 'target-size': { enabled: true } }, // off unless asked for
  },
  dark: { runOnly: ['color-contrast'] },
};

/**
 * Makes a test of each screen, in a demo town where every text that a person wrote ends in the hostile marker. The screen
 * must open, show the marker as text, pass axe in both themes, and fit 320 px and text twice as large.
 *
 * `SCREENSHOTS=folder npm test -- feed/screens` uses the plain town instead, and writes pictures of each screen there.
 */
export function testScreens(screens: Screen[]) {
  const pictures = process.env.SCREENSHOTS;
  test.use({ demo: pictures ? true : 'hostile' });

  for (const screen of screens) {
    test(`screen: ${screen.name}`, async ({ guest, someone, account, resident, staff }) => {
      const town = { guest, someone, account, resident, staff };
      const { as = 'marina', at = '/' } = screen;
      const options = { viewport: screen.desktop ? DESKTOP : PHONE, ...screen.options };
      const isPanel = at.startsWith('/admin');
      const { page } = await (isPanel && as ? staff(as, options) : as ? resident(as, options) : guest(options));
      await screen.prepare?.(page, town);
      await page.goto(at);
      await screen.open?.(page, town);
      const root = typeof screen.root === 'string' ? page.locator(screen.root) : screen.root(page);
      await expect(root).toBeVisible();
      await expect(root.locator('.skeleton:visible'), 'everything has loaded').toHaveCount(0);
      if (pictures) return takePictures(page, screen, pictures);

      if (screen.userText === 'attributes') await expect.poll(() => readAttributes(root), 'holds what people wrote').toContain(HOSTILE);
      // Within a quotation its own quotation mark is an apostrophe.
      else if (screen.userText !== false) await expect(root, 'shows what people wrote, as text').toContainText(HOSTILE.slice(1));
      expect.soft(await findViolations(page, root), 'accessibility').toEqual([]);
      if (!screen.desktop) {
        await page.setViewportSize(NARROW_PHONE);
        expect.soft(await findOverflow(root), 'outside the screen at 320 px').toEqual([]);
        await page.setViewportSize(PHONE);
        await page.evaluate(() => document.documentElement.style.setProperty('font-size', '200%'));
      }
      expect.soft(await findOverflow(root), screen.desktop ? 'outside the window' : 'outside the screen with large text').toEqual([]);
      await expect(root, 'it was there for all of the checks').toBeVisible();
      await expect(page.locator('[onerror], [href^="javascript:" i]'), 'hostile text became markup').toHaveCount(0);
      expect(await page.evaluate(() => 'ran' in window), 'hostile text ran').toBe(false);
    });
  }
}

/** The values of all attributes and fields in an element. */
const readAttributes = (root: Locator) =>
  root
    .locator('*')
    .evaluateAll((all: HTMLInputElement[]) => all.flatMap((one) => [one, ...one.attributes].map(({ value }) => value)).join('\n'));

/** Waits for the fonts, the next frame and every animation that has an end. */
const settle = (page: Page) =>
  page.evaluate(async () => {
    await document.fonts.ready;
    await new Promise(requestAnimationFrame);
    const short = document
      .getAnimations()
      .filter(({ effect, playState }) => playState === 'running' && Number(effect?.getComputedTiming().endTime) <= 1000);
    await Promise.allSettled(short.map(({ finished }) => finished));
  });

async function useTheme(page: Page, colorScheme: 'light' | 'dark') {
  await page.emulateMedia({ colorScheme });
  // The main page follows the system a moment later; a document without the attribute does so by its styles.
  await expect(page.locator(`html[data-theme]:not([data-theme=${colorScheme}])`)).toHaveCount(0);
  await settle(page);
}

/** Whether a control only looks too small to tap because it lies half under a bar that stays in place: it can be scrolled out. */
function isUnderBar(page: Page, { target, any }: NodeResult) {
  const covering = any.flatMap(({ relatedNodes }) => relatedNodes?.map((node) => String(node.target)) ?? []);
  return page.evaluate(
    ([control = '', ...others]) => {
      const inBar = (element: Element | null): boolean =>
        !!element &&
        !element.contains(document.querySelector(control)) &&
        (/sticky|fixed/.test(getComputedStyle(element).position) || inBar(element.parentElement));
      return others.length > 0 && others.every((other) => inBar(document.querySelector(other)));
    },
    [String(target), ...covering],
  );
}

async function findViolations(page: Page, root: Locator) {
  await root.evaluate((element) => element.setAttribute('data-screen-under-test', ''));
  // Once for both themes: reading and warming up such a large script costs as much as its checks.
  for (const frame of page.frames()) await frame.evaluate(AXE);
  const found: string[] = [];
  for (const theme of ['light', 'dark'] as const) {
    await useTheme(page, theme);
    const violations = await page.evaluate(async (options) => {
      const { axe } = window as unknown as { axe: typeof import('axe-core') };
      return (await axe.run('[data-screen-under-test]', { ...options, resultTypes: ['violations'] })).violations; // describing what passed takes long
    }, RULES[theme]);
    for (const { id, nodes } of violations) {
      const excused = id === 'target-size' ? await Promise.all(nodes.map((node) => isUnderBar(page, node))) : [];
      for (const node of nodes.filter((_, i) => !excused[i]).slice(0, 3)) found.push(`${theme}, ${id}: ${node.target}`);
    }
  }
  return found;
}

/** What reaches beyond the left or right edge. A row that scrolls sideways may; a box that clips may cut anything but a control. */
async function findOverflow(root: Locator) {
  await settle(root.page());
  return root.evaluate((screen) => {
    const { clientWidth, scrollWidth } = document.documentElement;
    const isExcused = (element: Element) => {
      const isControl = element.matches('button, a, input, select, textarea') && getComputedStyle(element).display !== 'inline';
      for (let box = element.parentElement; box && box !== document.body; box = box.parentElement) {
        const { overflowX, display, flexDirection, gridAutoFlow } = getComputedStyle(box);
        const isRow = (display.endsWith('flex') && flexDirection === 'row') || gridAutoFlow.startsWith('column');
        if (/auto|scroll/.test(overflowX) ? isRow : overflowX !== 'visible' && !isControl && screen.contains(box.parentElement))
          return true;
      }
      return false;
    };
    const outside = [screen, ...screen.querySelectorAll('*:not(svg *)')].filter((element) => {
      if (!element.checkVisibility({ visibilityProperty: true, contentVisibilityAuto: true })) return false;
      const { left, right, width } = element.getBoundingClientRect();
      return width > 1 && (left < -1 || right > clientWidth + 1) && !isExcused(element);
    });
    const outermost = outside.filter((element) => !outside.includes(element.parentElement as Element));
    const names = outermost.slice(0, 5).map((element) => element.outerHTML.replace(/\s+/g, ' ').slice(0, 140));
    return scrollWidth > clientWidth ? [`the page is ${scrollWidth} px wide`, ...names] : names;
  });
}

async function takePictures(page: Page, { name, desktop }: Screen, folder: string) {
  const feature = dirname(test.info().titlePath[0] ?? '');
  for (const size of desktop ? [DESKTOP] : [PHONE, DESKTOP]) {
    await page.setViewportSize(size);
    await page.evaluate(() => scrollTo(0, 0));
    for (const theme of ['light', 'dark'] as const) {
      await useTheme(page, theme);
      await page.screenshot({ path: `${folder}/${feature}-${name.replace(/\W+/g, '-')}-${size.width}-${theme}.png` });
    }
  }
}
