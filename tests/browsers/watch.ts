/**
 * Runs in every page before its own scripts. Collects what went wrong in it, and says whether its view stands. Written for a
 * script's text: it may use nothing from outside itself.
 */
declare global {
  interface Window {
    inspectPage(): Inspection;
  }
}

export interface Inspection {
  /** What goes wrong in no browser that the app knows. */
  complaints: string[];
  /** What a page that has loaded does not have any more. */
  missing: string[];
}

const complaints: string[] = [];
/** Requests and frames that follow each other closer than this belong together. */
const QUIET_MS = 250;

const describe = (reason: unknown) =>
  reason instanceof Error ? `${reason.name}: ${reason.message} ${reason.stack ?? ''}` : String(reason);

addEventListener(
  'error',
  (event) => {
    const { target } = event;
    if (event instanceof ErrorEvent) complaints.push(`${event.message} (${event.filename}:${event.lineno}:${event.colno})`);
    else if (target instanceof HTMLScriptElement || target instanceof HTMLLinkElement) complaints.push(`did not load: ${target.outerHTML}`);
  },
  true,
);
addEventListener('unhandledrejection', ({ reason }) => complaints.push(`not handled: ${describe(reason)}`));
addEventListener('securitypolicyviolation', ({ violatedDirective, blockedURI, sourceFile, lineNumber }) =>
  complaints.push(`content policy, ${violatedDirective}: ${blockedURI} (${sourceFile}:${lineNumber})`),
);
// A mistake that the app took for a lost connection.
const { warn } = console;
console.warn = (...words) => {
  if (words[0] === '[vorale]') complaints.push(words.slice(1).map(describe).join(' '));
  warn(...words);
};

const CONTENT = 'img, video, canvas, svg, input, textarea';
const holdsSomething = (element: Element) => !!element.textContent?.trim() || !!element.querySelector(CONTENT);

window.inspectPage = () => {
  const missing: string[] = [];
  const view =
    [...document.querySelectorAll('main > section, #entrar-page')].find((one) => one.checkVisibility()) ?? document.querySelector('main');
  const requests = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
  const last = Math.max(0, ...requests.map(({ responseEnd }) => responseEnd));
  if (document.readyState !== 'complete' || performance.now() - last < QUIET_MS) missing.push('the end of loading');
  if (!view || !holdsSomething(view)) missing.push('a view with something in it');
  else {
    if (view.getBoundingClientRect().width < 1) missing.push('the width of the view');
    const all = [...view.querySelectorAll('*:not(svg *)')].filter((one) => one.checkVisibility());
    const waiting = all.find((one) => one.matches('.skeleton, [aria-busy="true"]:not(button)'));
    if (waiting) missing.push(`the content of ${waiting.outerHTML.slice(0, 120)}`);
    const flat = all.filter((one) => one.clientHeight > 40 && one.getBoundingClientRect().width < 1 && holdsSomething(one));
    for (const one of flat.slice(0, 3)) missing.push(`the width of ${one.outerHTML.replace(/\s+/g, ' ').slice(0, 120)}`);
  }
  return { complaints, missing };
};
