import type { PRO_CAT_LABEL } from '../../common/professionals';

/** Somebody who offers a service, or a company, as the directory shows them. */
export interface Profissional {
  id: number;
  /** The account that the ad belongs to. */
  sub: string;
  name: string;
  /** The profession or line of business. */
  title: string;
  category: keyof typeof PRO_CAT_LABEL;
  isCompany: boolean;
  verified: boolean;
  avatarUrl: string | null;
  coverUrl: string | null;
  /** As typed. */
  phoneWhatsapp: string;
  neighborhood: string;
  /** The name of the city. */
  city: string;
  stateUf: string;
  lat: number | null;
  lng: number | null;
  servicesTags: string[];
  bio: string;
  priceInfo: string;
  /** Average of what others say of the person; 0 without any reviews. */
  rating: number;
  reviewsCount: number;
  /** How often its details were opened. */
  views: number;
}

/** The same person in a short list. */
export interface ProEmDestaque {
  sub: string;
  name: string;
  picture: string | null;
  area_label: string;
  headline: string;
  online: boolean;
}

/** Something that takes place in a city, as the server sends it to one viewer wherever events are listed. */
export interface Evento {
  id: number;
  title: string;
  kind: 'festa' | 'show' | 'feira' | 'esporte' | 'cultura' | 'outro';
  /** 0 for an event that has no date yet. */
  starts_at: number;
  place: string;
  /** The name of the city; empty for the whole country. */
  city: string;
  lat: number | null;
  lng: number | null;
  /** From the viewer's own city to the event's; null within one city, and for guests. */
  distance_km: number | null;
  description: string;
  author_sub: string;
  author_name: string;
  /** The network has none. */
  author_handle: string | null;
  /** How many have confirmed, as lists say it: the check-ins. */
  interested: number;
  /** How many confirmed at the place that they are there. */
  checkins: number;
  /** The viewer is one of them. */
  checkin_done: boolean;
  /** The viewer organises it. */
  isMine: boolean;
  ticket_enabled: boolean;
  cancelled: boolean;
  /** When the door lets people in; 0 for no limit. */
  valid_from: number;
  valid_until: number;
}

/** Who showed a ticket at a door today. */
export interface CheckinsHoje {
  hoje: number;
  eventos: number;
  proximo: { title: string } | null;
}

/** A service that somebody asks for. */
interface Pedido {
  id: number;
  category: Profissional['category'];
  description: string;
  city: string;
  neighborhood: string;
  urgency: 'urgente' | 'semana' | 'outro';
  createdAt: number;
  /** "fechado" once a proposal is accepted. */
  status: 'aberto' | 'fechado';
}

/** The viewer's own request, with what professionals offer. */
export interface PedidoServico extends Pedido {
  proposals: PropostaServico[];
}

/** Somebody else's open request, as professionals see it. */
export interface PedidoAberto extends Pedido {
  /** How many have been sent. */
  proposals: number;
  /** The viewer has sent one. */
  minhaProposta?: 'enviada';
}

/** What a professional offers to do for a request. */
export interface PropostaServico {
  id: number;
  status: 'pendente' | 'aceita' | 'recusada';
  /** Empty once the account is gone: what was accepted stays. */
  proSub: string;
  name: string;
  title: string;
  avatarUrl: string | null;
  rating: number;
  reviewsCount: number;
  /** 0 where the price is still to be agreed. */
  priceCents: number;
  /** 0 without a deadline. */
  days: number;
  message: string;
  /** The conversation that the acceptance opened. */
  conversationId: number | null;
}
