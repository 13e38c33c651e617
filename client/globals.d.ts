/** A view's frame, packed by the build. */
declare module '*.html' {
  const view: import('./shell/html').Markup;
  export default view;
}

/** Styles that travel with a feature's code: importing them is enough. */
declare module '*.css' {}

interface Window {
  /** What the page's head asked for before any script had arrived, by address. Each answer is used once. */
  asked?: Record<string, Promise<Response>>;
  trustedTypes?: { createPolicy(name: string, rules: { createHTML(text: string): string }): { createHTML(text: string): unknown } };
}
