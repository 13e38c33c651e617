/** A brand that pays to be seen. */
export interface Marca {
  id: number;
  nome: string;
  /** Where its picture is. */
  logo: string | null;
  link: string | null;
}

/** A tip: one feature of the network, presented in a sentence. */
export interface MomentoPraca {
  nome: string;
  oque: string;
  como?: string[];
  /** The route that opens the feature. */
  rota?: string;
  cta?: string;
  /** The name of an icon. */
  ico?: string;
}
