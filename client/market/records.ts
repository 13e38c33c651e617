import type { Badge } from '../shell/records';

/** Something for sale, as the server sends it to one viewer wherever listings are shown. */
export interface MarketItem {
  id: number;
  title: string;
  body: string;
  /** The slug of a city, or "todas" for the whole country. */
  city: string;
  category: string;
  condition: 'Novo' | 'Usado' | 'Ótimo estado' | 'Precisa de reparo';
  /** The full price; 0 for what is given away. What a buyer pays is `salePrice` of the listing. */
  price_cents: number;
  /** It counts while it is above 0 and below the full price. */
  promo_cents: number;
  /** Pieces left; null where the seller keeps no count. */
  stock: number | null;
  /** "pendente" waits for the staff to confirm its payment; "recusado" was never published. */
  status: 'ativo' | 'pausado' | 'vendido' | 'pendente' | 'recusado';
  /** It is active and its time has not run out. */
  no_ar: boolean;
  /** None of the counted pieces is left. */
  esgotado: boolean;
  /** Media key of the main photo. */
  image_r2_key: string | null;
  /** Media keys of the further photos. */
  extras: { fotos: string[] };
  created_at: number;
  views: number;
  /** Somebody pays for its place at the top. */
  boosted: boolean;
  favorito: boolean;
  /** The viewer sells it. */
  minha: boolean;
  contact: string;
  pickup_address: string;
  seller_sub: string;
  seller_name: string;
  /** Empty where they and the viewer no longer meet. */
  seller_username: string;
  seller_picture: string | null;
  seller_badge: Badge | null;
  seller_has_selo: boolean;
  /** Average of the reviews, 1 to 5; 0 without any. */
  seller_rating: number;
  seller_reviews: number;
  /** Finished sales, one for each buyer. */
  seller_sales: number;
  /** The viewer's own purchase of it; only on the listing's page. */
  compra?: { status: 'pendente' | 'confirmado' | 'entregue' | 'cancelado' } | null;
  /** The viewer and its seller no longer meet: whoever has bought it still reads it. */
  closed?: boolean;
}

/** What selling costs, and what the viewer may still publish. */
export interface MarketRules {
  /** Days that a free listing stays on the air, and days to wait after it for the next one. */
  gratis_dias: number;
  espera_dias: number;
  pago_cents: number;
  pago_dias: number;
  selo_mensal_cents: number;
  selo_mensal_dias: number;
  selo_anual_cents: number;
  /** How many listings somebody with a badge may have at once, and for how many days each. */
  selo_limite: number;
  selo_dias: number;
  /** Whether the viewer has the badge, until when, and how many listings are in use. */
  selo: boolean;
  selo_ate: number | null;
  ativos: number;
  pode_gratis: boolean;
  /** When the next free listing becomes possible; null when it is, or when no date is known. */
  libera_em: number | null;
}

export interface MarketPage {
  items: MarketItem[];
  /** Null on the last page, and in the orders by price, which have one page. */
  nextCursor: string | null;
}

/** What publishing a listing came to. */
export interface NewListingReply {
  id: number;
  /** Days on the air. */
  dias?: number;
  /** It waits for its payment; `aviso` says how that goes. */
  pendente?: boolean;
  aviso?: string;
}

/** What somebody sells, and who they are as a seller. */
export interface MarketStorefront {
  /** `username` is empty where they and the viewer no longer meet. */
  seller: { sub: string; name: string; username: string; picture: string | null };
  /** On the air. */
  items: MarketItem[];
  /** Average of the reviews; 0 without any. */
  rating: number;
  reviewCount: number;
  verified: boolean;
  loja: { nome: string; descricao: string; aberta: boolean } | null;
  /** The outside channel that signs what they sell. */
  canal: { nome: string; username: string } | null;
  /** Since a block, or while the staff have hidden them, they can only be rated and reported: by their ad, if there is one. */
  closed: false | { reportablePost: number | null };
}
