/** Kept while the page lives, so that the panel opens where it was left. */
export const painelLoja = {
  aba: 'visao',
  /** The listing whose editor is open; 0 for none. */
  editando: 0,
};

export const LOJA_ABAS: Record<string, string> = { visao: 'Visão geral', produtos: 'Produtos', pedidos: 'Pedidos', loja: 'Minha loja' };
