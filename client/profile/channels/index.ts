/** Fills the settings' card of partner channels, each time the settings open. It stays hidden as long as it is empty. */
export async function carregarDistribuidor(_card: HTMLElement) {}
