import { $ } from '../dom/query';
import { element, html } from '../html';
import { avisoRapido } from '../toast';

/** Opens the device's own share sheet, where it has one, and says how that ended. */
export async function offerSystemShare(data: ShareData): Promise<'shared' | 'cancelled' | 'failed'> {
  try {
    await navigator.share(data);
    return 'shared';
  } catch (error) {
    return error instanceof DOMException && error.name === 'AbortError' ? 'cancelled' : 'failed';
  }
}

/** Copies a text and says whether it is copied. */
export async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return copyFromField(text); // there is no clipboard on a page that came over plain http, and people can refuse it
  }
}

/** Copies a text and shows one of two toasts. */
export async function copyWithToast(text: string, copiedText: string, failedText = 'Não foi possível copiar.') {
  const copied = await copyText(text);
  avisoRapido(copied ? copiedText : failedText);
  return copied;
}

function copyFromField(text: string) {
  const focused = document.activeElement as HTMLElement | null;
  const field = element<HTMLTextAreaElement>(html`<textarea class="only-read" readonly>${text}</textarea>`);
  ($('dialog:modal') ?? document.body).append(field); // beside an open dialog nothing can be selected
  field.select();
  const copied = document.execCommand('copy');
  field.remove();
  focused?.focus({ preventScroll: true });
  return copied;
}
