/** What the second-hand market sorts listings by, in the order in which people see it. */
export const MARKET_CATEGORIES = [
  'Veículos',
  'Imóveis',
  'Eletrônicos',
  'Moda e Acessórios',
  'Casa e Decoração',
  'Serviços',
  'Esportes e Lazer',
  'Livros e Música',
  'Brinquedos',
  'Outros',
] as const;

export const CONDITIONS = ['Novo', 'Usado', 'Ótimo estado', 'Precisa de reparo'] as const;

export const MAX_LISTING_PHOTOS = 4;
