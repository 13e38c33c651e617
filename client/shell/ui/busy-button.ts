import { showError } from '../request';

/** Holds a button while what it does is under way. A failure is told, and gives nothing. */
export async function withBusyButton<Result>(button: HTMLButtonElement, act: () => Promise<Result>) {
  button.disabled = true;
  button.ariaBusy = 'true';
  const result = await act().catch(showError);
  button.disabled = false;
  button.ariaBusy = null;
  return result;
}
