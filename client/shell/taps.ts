import { explain } from './request';

type Act = (element: HTMLElement, event: MouseEvent) => unknown;

/** Hands taps on what `selector` names to a feature whose code comes with the first of them. A tap waits for it and is never lost. */
export function onTap(selector: string, load: () => Promise<Act>) {
  document.addEventListener('click', async (event) => {
    const element = (event.target as Element).closest<HTMLElement>(selector);
    if (!element) return;
    event.preventDefault();
    try {
      await (await load())(element, event);
    } catch (error) {
      explain(error);
    }
  });
}

/** Holds a button while what it does is under way. A failure is told, and gives nothing. */
export async function waitAt<Result>(button: HTMLButtonElement, act: () => Promise<Result>) {
  button.disabled = true;
  button.ariaBusy = 'true';
  const result = await act().catch(explain);
  button.disabled = false;
  button.ariaBusy = null;
  return result;
}
