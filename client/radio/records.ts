/** A radio channel, as far as other screens show it. */
export interface RadioCanal {
  /** Names it; that of a city is "cidade:<slug>". */
  chave: string;
  nome: string;
  /** Somebody is speaking now. */
  aoVivo: boolean;
  falante: string;
  ouvintes: number;
}

export interface CanaisRadio {
  nacional: RadioCanal;
  estados: RadioCanal[];
  cidades: RadioCanal[];
  bairros: RadioCanal[];
  privadas: RadioCanal[];
}
