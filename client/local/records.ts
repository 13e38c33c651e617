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
  neighborhood: string;
  /** The slug of the city. */
  city: string;
  servicesTags: string[];
  bio: string;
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

/** Something that takes place in a city, as the server sends it wherever events are listed. */
export interface Evento {
  id: number;
  title: string;
  kind: 'festa' | 'show' | 'feira' | 'esporte' | 'cultura' | 'outro';
  starts_at: number;
  place: string;
  /** The slug of the city. */
  city: string;
  lat: number | null;
  lng: number | null;
  description: string;
  author_sub: string;
  author_name: string;
  /** How many people said that they come. */
  interested: number;
  /** How many showed up at the door. */
  checkins: number;
}

/** Who showed a ticket at a door today. */
export interface CheckinsHoje {
  hoje: number;
  eventos: number;
  proximo: { title: string } | null;
}
