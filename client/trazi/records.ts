export interface MotoristasLivres {
  livres: number;
  /** The name of the city. */
  cidade: string;
}
