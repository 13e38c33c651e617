/** What the server sends to the seller's panel. */

/** Somebody's purchase, as its seller or its buyer sees it. */
export interface MarketOrder {
  id: number;
  /** Which side the one who looks is on. */
  lado: 'venda' | 'compra';
  buyer_name: string;
  seller_name: string;
  /** The listing. Its number stays when it is gone, its title and photo do not. */
  market_id: number;
  title: string | null;
  image_r2_key: string | null;
  /** What it cost at the time. */
  price_cents: number;
  status: 'pendente' | 'confirmado' | 'entregue' | 'cancelado';
  /** The buyer's, 1 to 5. */
  rating: number | null;
  updated_at: number;
}
