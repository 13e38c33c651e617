import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, sep } from 'node:path';

const files = readdirSync('client', { recursive: true, encoding: 'utf8' });
const read = (file: string) => readFileSync(join('client', file), 'utf8');

/**
 * Where html or body look for something deep inside them, the browser searches the whole page again after every change
 * anywhere: in a long feed that takes several frames. A child, as in "html:has(> body > .sheet)", is found at once.
 */
function noRootSearches() {
  const search = /^\s*(html|body|main|:root|\.app|\.feed|#view-[\w-]+)[^\s,{]*:has\((?!>)/m;
  const found = files.filter((file) => file.endsWith('.css') && search.test(read(file)));
  for (const file of found)
    console.error(`client/${file}: ":has()" on the whole page has to name a child (tools/check-styles.ts says why).`);
  return !found.length;
}

/** The classes in a file's markup, also those that depend on something: `class="mark ${sold && 'sold'}"`. */
function classesIn(source: string) {
  const attributes = source.matchAll(/class="((?:\$\{.*?\}|[^"])*)"|(?:classList\.\w+\(|className ?[:=] )['`]([\w -]+)/g);
  const withoutCode = (value: string) => value.replace(/\$\{(.*?)\}/g, (_, code) => ` ${code.match(/'[^']*'/g)?.join(' ') ?? ''} `);
  return [...attributes].flatMap(([, value, added]) => withoutCode(added ?? value ?? '').match(/[\w-]+/g) ?? []);
}

/** The selectors of a sheet that are nested in nothing but an at-rule. The formatter gives each a line. */
function outerSelectors(sheet: string) {
  let inAtRule = false;
  return sheet.split('\n').flatMap((text, index) => {
    if (/^\S/.test(text)) inAtRule = /^@(?!keyframes)/.test(text);
    const [, selector] = (inAtRule ? /^ {2}([^\s@}/].*)[{,]$/ : /^([^\s@}/].*)[{,]$/).exec(text) ?? [];
    return selector ? { selector: selector.trim(), line: index + 1 } : [];
  });
}

/**
 * A feature's styles stay on the page after the first visit. So each selector needs a class or an id that no other feature
 * has, or it changes how that one looks from then on. What is meant for several lies in shell/styles.
 */
function noLeaks() {
  const documents = files.filter((file) => file.endsWith('.page.ts')).map((file) => dirname(file) + sep); // these show no other feature
  const inApp = files.filter((file) => file.includes(sep) && !documents.some((folder) => file.startsWith(folder)));
  const featureOf = (file: string) => file.slice(0, file.indexOf(sep));

  const users = new Map<string, Set<string>>();
  for (const file of inApp.filter((name) => /\.(html|ts)$/.test(name)))
    for (const name of classesIn(read(file))) users.set(name, (users.get(name) ?? new Set()).add(featureOf(file)));

  const leaks = inApp
    .filter((file) => file.endsWith('.css') && !file.startsWith(join('shell', 'styles')))
    .flatMap((file) =>
      outerSelectors(read(file)).flatMap(({ selector, line }) => {
        const names = Array.from(selector.replace(/:not\(.*?\)/g, '').matchAll(/\.([\w-]+)/g), ([, name = '']) => name);
        const others = names.map((name) => [...(users.get(name) ?? [])].filter((feature) => feature !== featureOf(file)));
        const isOwn = selector.includes('#') || (names.length ? others.some((features) => !features.length) : selector.includes('['));
        const changed = [...new Set(others.flat())].join(', ') || 'every feature';
        return isOwn ? [] : `client/${file}:${line}: "${selector}" also changes ${changed}.`;
      }),
    );
  for (const leak of leaks) console.error(leak);
  if (leaks.length) console.error('Nest these under a class or an id of their own, or move what is shared into client/shell/styles/.');
  return !leaks.length;
}

export const checkStyles = () => [noRootSearches(), noLeaks()].every(Boolean);
