import { $ } from '../../shell/helpers';
import { element, html } from '../../shell/html';

/** The invitation that goes along with what leaves the app. */
export const CONVITE_PAPO = 'Fale ou negocie no Devu Vave da Voralê';

export const linkDoPost = (id: number) => `${location.origin}/?post=${id}`;
export const linkDoComentario = (postId: number, commentId: number) => `${location.origin}/post/${postId}?c=${commentId}`;

/** The first letters of a text, on one line. */
export const excerpt = (text: string, length: number) => [...text.replace(/\s+/g, ' ').trim()].slice(0, length).join('');

/** Other networks, where people send a text with a link. */
const NETWORKS: Record<string, (text: string, link: string) => string> = {
  WhatsApp: (text, link) => `https://wa.me/?text=${text}%20${link}`,
  Telegram: (text, link) => `https://t.me/share/url?url=${link}&text=${text}`,
  X: (text, link) => `https://x.com/intent/tweet?url=${link}&text=${text}`,
  Facebook: (_, link) => `https://www.facebook.com/sharer/sharer.php?u=${link}`,
};

export const networkLinks = (text: string, link: string) =>
  Object.entries(NETWORKS).map(([name, address]) => ({ name, address: address(encodeURIComponent(text), encodeURIComponent(link)) }));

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
