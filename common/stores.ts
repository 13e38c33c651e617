/** What partner stores sell, in the order in which their owners choose from it. */
export const STORE_CATEGORIES = ['Restaurantes', 'Pizza', 'Lanches', 'Mercado', 'Farmácia', 'Bebidas', 'Padaria'] as const;

/** The reply by which a store says that an order is on its way, whoever brings it. */
export const HAS_LEFT = 'Seu pedido saiu para entrega.';
