import type { Badge } from '../shell/records';

/** Something for sale, as the server sends it wherever listings are shown. */
export interface MarketItem {
  id: number;
  title: string;
  body: string;
  /** The slug of a city, or "todas" for the whole country. */
  city: string;
  category: string;
  condition: 'Novo' | 'Usado' | 'Ótimo estado' | 'Precisa de reparo';
  /** Nothing is free. */
  price_cents: number;
  status: 'ativo' | 'pausado' | 'vendido' | 'pendente';
  /** Media key of the main photo. */
  image_r2_key: string | null;
  created_at: number;
  views: number;
  /** A paid boost is running. */
  boosted: boolean;
  seller_sub: string;
  seller_name: string;
  seller_picture: string | null;
  seller_badge: Badge | null;
}
