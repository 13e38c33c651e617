import type { ChosenKind } from '../../../common/posts';

export interface Photo {
  key: string;
  url: string | null;
}

export interface Clip {
  /** The chosen file; null after a reload, when only the uploaded copy is left. */
  file: File | null;
  /** An object URL of the file; null when this browser cannot play it. */
  preview: string | null;
  /** From the upload's reply. */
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
  kind: 'post' as ChosenKind,
  photos: [] as Photo[],
  /** Framed photos whose upload failed. */
  failedPhotos: [] as File[],
  clip: null as Clip | null,
  /** Keys of `MARCAS_SENSIVEIS`. */
  sensitive: [] as string[],
  /** Something is being measured, framed or uploaded, and nothing else can be chosen meanwhile. */
  midiaEnviando: false,
  /** The request that creates the post is running. */
  isPublishing: false,
};
