import { CONDITIONS, MARKET_CATEGORIES } from '../../../common/market';
import { DAY_MS } from '../../../common/time';
import { boosts, favouriteListings, listings, orders, sellerReviews } from '../../../server/market/schema';
import { type Fill, insertRows } from '../town';
import { fillCreators } from './creators';

const THINGS = ['Bicicleta', 'Violão', 'Sofá', 'Geladeira', 'Celular', 'Tênis', 'Câmera', 'Prancha', 'Vestido', 'Mesa'];
const COLOURS = ['azul', 'verde', 'vermelha', 'amarela', 'preta'];

const LISTINGS = 500;

export const fill: Fill = (town) => {
  const { scale, people, me, emptyCity, pick, random } = town;
  const ends_at = Date.now() + DAY_MS;
  insertRows(listings, LISTINGS * scale, (i) => {
    const { id, city } = pick(people);
    const state = i % 4 ? ({ ends_at } as const) : i % 8 ? ({ status: 'vendido', ends_at } as const) : { expired: true, ends_at: 0 };
    return {
      seller_sub: id,
      city: i % 20 ? city : 'todas',
      title: `${pick(THINGS)} ${pick(COLOURS)}`,
      body: 'Pouco uso, com nota e caixa. Entrego no centro.',
      category: pick(MARKET_CATEGORIES),
      condition: pick(CONDITIONS),
      price_cents: Math.round(200_000 * random() ** 2),
      plan: i % 50 ? 'free' : 'pago',
      ...state,
    };
  });
  insertRows(boosts, 10 * scale, (i) => {
    return { owner_sub: pick(people).id, kind: 'market', ref_id: String(i + 1), target_views: 5000, ends_at };
  });
  insertRows(sellerReviews, 250 * scale, () => ({ author_sub: pick(people).id, seller_sub: pick(people).id, rating: 4 }));
  insertRows(orders, 250 * scale, (i) => {
    const [seller_sub, buyer_sub] = [pick(people).id, pick(people).id];
    return { market_id: i + 1, title: 'Bicicleta azul', seller_sub, buyer_sub, price_cents: 72_000, status: 'entregue' };
  });
  insertRows(favouriteListings, 20, (i) => ({ account_sub: me.id, listing_id: i + 1 }));
  return [
    { name: 'market: listings', path: `/api/market?city=${me.city}` },
    { name: 'market: whole country', path: '/api/market?city=todas' },
    { name: 'market: city without listings', path: `/api/market?city=${emptyCity}` },
    { name: 'market: category', path: '/api/market?city=todas&category=Outros' },
    { name: 'market: search', path: '/api/market?city=todas&q=violao' },
    { name: 'market: search in a city', path: `/api/market?city=${me.city}&q=violao` },
    { name: 'market: cheapest', path: '/api/market?city=todas&sort=price_asc' },
    { name: 'market: filtered', path: '/api/market?city=todas&condition=Novo&priceMin=500&priceMax=900' },
    { name: 'market: one listing', path: '/api/market/2' },
    { name: 'market: favourites', path: '/api/market/favoritos' },
    { name: 'market: rules', path: '/api/market/rules' },
    { name: 'market: storefront', path: `/api/market/loja/${me.id}` },
    { name: 'market: boosts', path: '/api/boosts/active' },
    ...fillCreators(town),
  ];
};
