import type { MarketItem } from '../../../client/market/records';
import { salePrice } from '../../../common/money';
import { DAY_MS, HOUR_MS } from '../../../common/time';
import { db } from '../../core/db';
import { person } from '../../demo/people';
import { keepScene } from '../../demo/scenes';
import type { Drawing } from '../../demo/scenes/brushes';
import { bicycle, camera, display } from '../../demo/scenes/things';
import { type Listing, listings, type Order, orders, sellerReviews, stores } from '../schema';

interface Product {
  title: string;
  reais: number;
  body: string;
  photo: Drawing;
  category?: string;
  condition?: MarketItem['condition'];
  rest?: Partial<Pick<Listing, 'stock' | 'status' | 'promo_cents' | 'views'>>;
}

interface Shop {
  nome: string;
  descricao: string;
  contato: string;
  products: Product[];
  /** Who bought what, how it stands, how many hours ago, and the rating. */
  sales: [buyer: string, product: number, status: Order['status'], hours: number, rating?: number][];
  reviews: [author: string, rating: number, comment: string][];
}

const shops: Record<string, Shop> = {
  marina: {
    nome: 'Foto na Rua',
    descricao: 'Câmeras revisadas e cópias em papel das minhas fotos do Recife. Entrego na Boa Vista ou combino o ponto.',
    contato: '(81) 90001-1000',
    products: [
      {
        title: 'Cópia emoldurada: maré cheia',
        reais: 120,
        body: 'Papel algodão, 30 por 40, com moldura de madeira.',
        photo: display({ thing: 'frame', wall: '#a9bfd8' }),
        category: 'Casa e Decoração',
        condition: 'Novo',
        rest: { stock: 3, promo_cents: 9800, views: 214 },
      },
      {
        title: 'Câmera de 35 mm para começar',
        reais: 260,
        body: 'Fotômetro funcionando. Vai com um filme e uma conversa de dez minutos.',
        photo: camera({ wall: '#cfe3d6', body: '#23262d' }),
        category: 'Eletrônicos',
        rest: { stock: 0, views: 187 },
      },
      {
        title: 'Binóculo pequeno',
        reais: 90,
        body: 'Cabe no bolso do casaco que ninguém usa no Recife.',
        photo: display({ thing: 'binoculars', wall: '#f2d7a0' }),
        category: 'Esportes e Lazer',
        rest: { status: 'pausado', views: 41 },
      },
    ],
    sales: [
      ['caio', 0, 'pendente', 1],
      ['bia', 0, 'confirmado', 20],
      ['davi', 1, 'entregue', 2, 5],
      ['helena', 0, 'entregue', 70, 4],
      ['gabi', 2, 'cancelado', 96],
    ],
    reviews: [
      ['davi', 5, 'Veio com filme e com paciência.'],
      ['helena', 4, 'A moldura é linda. Atrasou um dia, avisou antes.'],
    ],
  },
  rafael: {
    nome: 'Oficina do Rafael',
    descricao: 'Bicicleta usada, revisada e com garantia de café. Aberta de terça a sábado.',
    contato: '(81) 90001-1002',
    products: [
      {
        title: 'Bicicleta dobrável azul',
        reais: 980,
        body: 'Cabe no elevador e no porta-malas. Freios novos.',
        photo: bicycle({ frame: '#2f6fc0', wall: ['#cfe3d6', '#8fbf9f'], shutter: '#7a4a2c' }),
        category: 'Esportes e Lazer',
        condition: 'Ótimo estado',
        rest: { stock: 1, promo_cents: 89000, views: 305 },
      },
      {
        title: 'Capacete de ciclista',
        reais: 85,
        body: 'Tamanho M, nunca caiu. Nem ele nem eu.',
        photo: display({ thing: 'helmet', wall: '#f3c98f' }),
        category: 'Esportes e Lazer',
        condition: 'Novo',
        rest: { stock: 6, views: 96 },
      },
    ],
    sales: [
      ['marina', 1, 'confirmado', 5],
      ['caio', 1, 'entregue', 30, 5],
      ['marina', 0, 'cancelado', 120],
      ['zeca', 1, 'pendente', 3],
    ],
    reviews: [
      ['caio', 5, 'Regulou na hora e ainda passou café.'],
      ['bia', 5, ''],
      ['zeca', 4, 'Honesto no preço.'],
    ],
  },
};

/** Two shops, with orders in every state. */
export async function fillShops() {
  for (const [owner, { products, sales, reviews, ...shop }] of Object.entries(shops)) {
    const { id: seller_sub, city, address } = person(owner);
    const photos = await Promise.all(products.map(({ photo }) => keepScene(photo, 'market')));
    db.insert(stores)
      .values({ owner_sub: seller_sub, cidade: city, ...shop })
      .run();
    const now = Date.now();
    const onSale = products.map(({ title, reais, body, category = 'Outros', condition = 'Usado', rest }, i) =>
      db
        .insert(listings)
        .values({
          ...{
            seller_sub,
            title,
            body,
            city,
            category,
            condition,
            price_cents: reais * 100,
            image_r2_key: photos[i],
            contact: shop.contato,
          },
          ...{ pickup_address: address, created_at: now - (i + 1) * DAY_MS, ends_at: now + 20 * DAY_MS, ...rest },
        })
        .returning()
        .get(),
    );
    for (const [buyer, product, status, hours, rating] of sales) {
      const listing = onSale[product] as Listing;
      const updated_at = now - hours * HOUR_MS;
      db.insert(orders)
        .values({
          ...{ market_id: listing.id, title: listing.title, condition: listing.condition, body: listing.body },
          ...{ image_r2_key: listing.image_r2_key, seller_sub, buyer_sub: person(buyer).id },
          ...{ price_cents: salePrice(listing), status, rating },
          ...{ took_stock: listing.stock !== null, created_at: updated_at - 3 * HOUR_MS, updated_at },
        })
        .run();
    }
    for (const [author, rating, comment] of reviews) {
      db.insert(sellerReviews)
        .values({ author_sub: person(author).id, seller_sub, rating, comment })
        .run();
    }
  }
}
