/** The five areas of the professionals, and what people read for each. */
export const PRO_CAT_LABEL = {
  obras: 'Obras & Reformas',
  juridico: 'Jurídico & Finanças',
  domestico: 'Serviços do Lar',
  saude: 'Saúde & Bem-estar',
  empresas: 'Empresas & Marcas',
};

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
