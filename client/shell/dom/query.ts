/** The first element under `root` that matches. */
export const $ = <E extends HTMLElement = HTMLElement>(selector: string, root: ParentNode = document) => root.querySelector<E>(selector);

/** The same for what our own markup holds: a missing one is a mistake in the code, and says which. */
export function must<E extends HTMLElement = HTMLElement>(selector: string, root: ParentNode = document): E {
  const found = root.querySelector<E>(selector);
  if (!found) throw new Error(`No element matches "${selector}"`);
  return found;
}
