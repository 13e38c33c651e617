import type { ChosenKind } from '../../common/posts';
import type { UploadResult } from '../shell/records';

/** What is sent to "/api/posts". The composer fills every field; a repost or a voice note brings only its own. */
export interface NovoPost {
  body: string;
  /** A slug, or "todas" for the whole country; empty while the list of cities has not arrived. */
  city: string;
  /** The first photo. */
  imageKey: string | null;
  /** All photos, in their order. */
  imageKeys: string[];
  videoKey: string | null;
  /** The address of the clip's still picture. */
  videoPoster: string | null;
  /** Pixels. */
  videoWidth: number | null;
  videoHeight: number | null;
  /** Whole seconds. */
  videoDuration: number | null;
  poll: { question: string; options: string[] } | null;
  kind: ChosenKind;
  neighborhood: string;
  /** Why its media is covered at first: keys of `MARCAS_SENSIVEIS`. */
  sensitive: string[];
}

/** One photo or short video of somebody. */
export interface Story {
  id: number | string;
  /** Its address. */
  media: string;
  media_type: 'image' | 'video';
  caption: string;
  /** A slug, or "todas". */
  city: string;
  created_at: number;
  /** The reader has looked at it. */
  seen: boolean;
  /** The author is in the dating section. */
  isVovovo: boolean;
  /** Set for a permanent dating photo, which stands in for a story and has no statistics. */
  vovovoPhotoId?: number;
  synthetic: boolean;
  /** The reader's reactions and the number of hearts, once they are known. */
  mine?: string[];
  hearts?: number;
}

/** The stories of one person, the oldest first. */
export interface StoryGroup {
  author_sub: string;
  author_name: string;
  /** The network has none, and dating photos don't tell it. */
  author_handle: string | null;
  author_picture: string | null;
  isMe: boolean;
  isVovovo: boolean;
  vovovoAge: number | null;
  vovovoVerified: boolean;
  /** There is no story behind it, only a permanent dating photo. */
  synthetic: boolean;
  items: Story[];
}

export interface Interactions {
  /** For the author alone. */
  views: number;
  counts: Record<string, number>;
  /** The reader's reactions. */
  mine: string[];
}

/** A sticker in the member's own collection. */
export interface Sticker {
  id: number;
  /** Its media key. */
  key: string;
  name?: string;
}

/** The reply to the upload of a sticker: also what the picture became in the member's collection. */
export interface StickerUpload extends UploadResult {
  sticker?: Sticker;
}
