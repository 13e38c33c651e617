/** The invitation that goes along with what leaves the app. */
export const CONVITE_PAPO = 'Fale ou negocie no Devu Vave da Voralê';

export const linkDoPost = (id: number) => `${location.origin}/?post=${id}`;
export const linkDoComentario = (postId: number, commentId: number) => `${location.origin}/post/${postId}?c=${commentId}`;

/** Other networks, where people send a text with a link. */
const NETWORKS: Record<string, (text: string, link: string) => string> = {
  WhatsApp: (text, link) => `https://wa.me/?text=${text}%20${link}`,
  Telegram: (text, link) => `https://t.me/share/url?url=${link}&text=${text}`,
  X: (text, link) => `https://x.com/intent/tweet?url=${link}&text=${text}`,
  Facebook: (_, link) => `https://www.facebook.com/sharer/sharer.php?u=${link}`,
};

export const networkLinks = (text: string, link: string) =>
  Object.entries(NETWORKS).map(([name, address]) => ({ name, address: address(encodeURIComponent(text), encodeURIComponent(link)) }));
