/** What the market shows, for as long as the page lives. */
export const feira = {
  /** Empty for all of them. */
  category: '',
  q: '',
  sort: 'recent',
  /** As the server orders them. */
  categories: [] as string[],
  condition: '',
  /** In reais; 0 for no limit. */
  priceMin: 0,
  priceMax: 0,
  /** Only sellers with a badge. */
  selo: false,
};

/** How many of the filters behind "Filtros" narrow the list. */
export const countFilters = () => [feira.condition, feira.priceMin, feira.priceMax, feira.selo].filter(Boolean).length;

/** The icon of each category; the empty name stands for all of them. */
export const FEIRA_ICONES: Record<string, string> = {
  '': 'shopping-bag',
  Veículos: 'car',
  Imóveis: 'house',
  Eletrônicos: 'video',
  'Moda e Acessórios': 'tag',
  'Casa e Decoração': 'store',
  Serviços: 'briefcase',
  'Esportes e Lazer': 'flame',
  'Livros e Música': 'bookmark',
  Brinquedos: 'star',
  Outros: 'ellipsis',
};

export const FEIRA_ORDENS = { recent: 'Recentes', price_asc: 'Menor preço', price_desc: 'Maior preço' };
