/** What partner stores sell, in the order in which their owners choose from it. */
export const STORE_CATEGORIES = ['Restaurantes', 'Pizza', 'Lanches', 'Mercado', 'Farmácia', 'Bebidas', 'Padaria'] as const;
