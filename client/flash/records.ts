import type { MarketCard, Post } from '../feed/records';

export type * from './debates/records';

/** A post of the feed, seen as a short video. Its `id` is the post's. */
export interface FlashClip extends Omit<Post, 'views'> {
  post_id: number;
  title: string;
  caption: string;
  /** Where the video is played from. */
  video: string;
  largura: number | null;
  altura: number | null;
  vertical: boolean;
  visualizacoes: number;
  /** Whether its author lets others download it. */
  allow_download: boolean;
  /** Whether the viewer follows the author. */
  seguindo: boolean;
  /** The listing that it shows. */
  product: Pick<MarketCard, 'id' | 'title' | 'price_cents'> | null;
}

/** A page of them, in the order in which they are shown. */
export interface FlashPage {
  flashes: FlashClip[];
  nextCursor: string | null;
}
