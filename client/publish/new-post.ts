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
  kind: string;
  neighborhood: string;
  /** Why its media is covered at first: keys of `MARCAS_SENSIVEIS`. */
  sensitive: string[];
}
