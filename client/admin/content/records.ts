/** A listing that goes on the air once its highlight is paid. */
export interface AnuncioPendente {
  id: number;
  title: string;
  body: string;
  vendedor: string;
  vendedor_username: string;
  vendedor_sub: string;
  contact: string;
  city: string;
  price_cents: number;
  created_at: number;
}

/** From when to when something is shown, unless the staff took it off before. */
interface NoAr {
  starts_at: number;
  ends_at: number;
  active: boolean;
}

/** A paid announcement in the feed. */
export interface AnuncioPago extends NoAr {
  id: number;
  title: string;
  body: string;
  /** A slug, or "todas". */
  city: string;
  amount_cents: number;
}

export interface MarcaPatrocinadora extends NoAr {
  id: number;
  name: string;
  /** The corner of the page on a computer, or the entrance on a phone. */
  slot: 'canto' | 'entrada';
  link: string;
  logo_key: string | null;
  views: number;
  clicks: number;
}

/** A tip at the top of the feed. */
export interface Momento extends NoAr {
  id: number;
  nome: string;
  ico: string;
  rota: string;
  cta: string;
  oque: string;
  /** Its steps. */
  como: string[];
  /** 0 to 999; the higher comes first. */
  prioridade: number;
}
