/** What other features may call: the feed, its cards, and what they are made of. */
export { guardarPostNaMemoria, renderPost } from './card';
export { highlight } from './card/highlight';
export { tipoDoPost } from './card/kinds';
export { bindPolls } from './card/poll';
export { registrarVisualizacao } from './card/views';
export { loadFeed, showFeed } from './list';
export { MARCAS_SENSIVEIS } from './media/sensitive';

export const openShareSheet = async (shared: Parameters<typeof import('./share/sheet').openShareSheet>[0]) =>
  (await import('./share/sheet')).openShareSheet(shared);

/** Shows in a section of the market or of the professionals what the city is looking for. */
export const addRequestsBox = async (section: HTMLElement, box: 'feira-pedidos' | 'pros-pedidos') =>
  (await import('./requests')).addRequestsBox(section, box);
