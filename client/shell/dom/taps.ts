import { showError } from '../request';

export type TapHandler = (element: HTMLElement, event: MouseEvent) => unknown;

/** Hands taps on what `selector` names to a feature whose code comes with the first of them. A tap waits for it and is never lost. */
export function onTap(selector: string, load: () => Promise<TapHandler>) {
  document.addEventListener('click', async (event) => {
    const element = (event.target as Element).closest<HTMLElement>(selector);
    if (!element) return;
    event.preventDefault();
    try {
      await (await load())(element, event);
    } catch (error) {
      showError(error);
    }
  });
}
