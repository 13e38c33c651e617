export interface Photo {
  key: string;
  url: string | null;
}

export interface Clip {
  /** What was chosen; after a reload only what the server has of it is left. */
  file: File | null;
  /** Where it plays on this device. */
  preview: string | null;
  /** These come once it is uploaded. */
  key: string | null;
  url: string | null;
  poster: string | null;
  /** Whole seconds and pixels; 0 for what could not be measured. */
  duracao: number;
  largura: number;
  altura: number;
}

export const MAX_FOTOS = 4;

/** What is attached to the post that is being written: photos or one clip, never both. */
export const pending = {
  kind: 'post',
  photos: [] as Photo[],
  /** Photos that are framed already and did not get through. */
  unsent: [] as File[],
  clip: null as Clip | null,
  /** Keys of `MARCAS_SENSIVEIS`. */
  sensitive: [] as string[],
  /** Something is being measured, framed or sent, and nothing else can be chosen meanwhile. */
  midiaEnviando: false,
  /** The post itself is on its way. */
  publicando: false,
};
