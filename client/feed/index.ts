/** What other features may call: the feed, its cards, and what they are made of. */
export { guardarPostNaMemoria, quotedPost, renderPost } from './card';
export { highlight } from './card/highlight';
export { tipoDoPost } from './card/kinds';
export { bindPolls } from './card/poll';
export { chooseSensitive } from './card/sensitive';
export { registrarVisualizacao } from './card/views';
export { cityName } from './cities/name';
export { loadFeed, showFeed } from './list';
export { keepPlace } from './list/place';
export { posterDoVideo } from './media/clip';
export { marcasDoPost, mayAlwaysShow, prefVerSensivel, sensivelEscondido } from './media/sensitive';

export const likePost: typeof import('./actions').likePost = async (...tap) => (await import('./actions')).likePost(...tap);

export type { LoadedComments } from './thread/pages';

/** What a list of comments is made of, for one that is not under a post's card. */
export const commentParts = () => import('./thread/parts');

export const openShareSheet = async (shared: Parameters<typeof import('./share/sheet').openShareSheet>[0]) =>
  (await import('./share/sheet')).openShareSheet(shared);

/** Asks what is wrong with a post, and tells the staff. */
export const reportPost = async (id: number) => (await import('./actions/options')).report({ id });

/** Shows in a section of the market or of the professionals what the city is looking for. */
export const addRequestsBox = async (section: HTMLElement, box: 'feira-pedidos' | 'pros-pedidos') =>
  (await import('./requests')).addRequestsBox(section, box);

/** Shares a link together with the invitation to talk about it. */
export const compartilharLink = async (link: { titulo?: string; texto: string; url: string }) =>
  (await import('./share')).compartilharLink(link);
