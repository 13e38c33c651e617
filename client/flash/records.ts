import type { Post } from '../feed/records';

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
}
