import type { PostKind } from '../../common/posts';
import type { Badge } from '../shell/records';

/** One publication, as the server sends it wherever posts are listed. */
export interface Post {
  id: number;
  author_sub: string;
  author_name: string;
  author_username: string;
  author_picture: string | null;
  badge: Badge | null;
  /** The partner channel that published it. */
  source_name: string | null;
  city: string;
  created_at: number;
  kind: PostKind;
  neighborhood: string;
  resolved_at: number | null;
  best_comment_id: number | null;
  /** Whether it stands at the top of its author's profile. */
  pinned: boolean;
  body: string;
  media_type: 'image' | 'video' | 'audio' | null;
  /** Media key of the only photo, the video or the recording. */
  image_r2_key: string | null;
  /** Size of that photo or video, in pixels: it keeps its room until it arrives. */
  media_width: number | null;
  media_height: number | null;
  /** Addresses of the photos. */
  images: string[];
  video_poster: string | null;
  recado_tema: string | null;
  audio_duracao: number | null;
  sensitive: string[];
  views: number;
  likes: number;
  comments: number;
  my_reaction: 'like' | null;
  repost_of: number | null;
  original: SharedPost | null;
  poll: Poll | null;
  // At most one of these: the thing that the post announces.
  market: MarketCard | null;
  professional: ProfessionalCard | null;
  event: EventCard | null;
  trazi_store: StoreCard | null;
  blg_creator: CreatorCard | null;
}

/** The post inside a repost. */
export type SharedPost = Pick<
  Post,
  | 'id'
  | 'author_sub'
  | 'author_name'
  | 'author_username'
  | 'author_picture'
  | 'city'
  | 'created_at'
  | 'resolved_at'
  | 'body'
  | 'media_type'
  | 'image_r2_key'
  | 'media_width'
  | 'media_height'
  | 'video_poster'
  | 'sensitive'
>;

export interface Poll {
  id: number;
  question: string;
  options: { id: number; text: string; votes: number }[];
  total: number;
  my_option: number | null;
}

/** What a vote has changed. */
export interface VoteReply {
  options: Poll['options'];
  total: number;
  myOption: number | null;
}

export interface MarketCard {
  id: number;
  title: string;
  /** The listing says something else by now than the post that announced it. */
  mudou?: boolean;
  price_cents: number;
  promo_cents: number;
  status: string;
  /** On the air. */
  ativo: boolean;
  vencido: boolean;
  esgotado: boolean;
  boosted: boolean;
  canal: { nome: string; username: string } | null;
}

export interface ProfessionalCard {
  id: number;
  name: string;
  title: string;
  services_tags: string;
  city: string;
}

export interface EventCard {
  id: number;
  title: string;
  starts_at: number;
  valid_until: number;
  place: string;
  /** The name of the city; empty for the whole country. */
  city: string;
  lat: number | null;
  lng: number | null;
  cancelled: boolean;
}

export interface StoreCard {
  name: string;
  category: string;
  city: string;
  /** 0 while it is closed. */
  active: number;
}

export interface CreatorCard {
  name: string;
  handle: string;
  categories: string;
  /** The city's name, not its slug. */
  city: string;
  uf: string;
}

/** Somebody as lists of people show them. */
export interface Person {
  sub: string;
  name: string;
  picture: string | null;
  username: string;
  city: string;
  badge: Badge | null;
  /** Whether the one who looks follows them. */
  viewerFollows?: boolean;
}

/** A page of the feed. The first one brings more than posts. */
export interface FeedPage {
  posts: Post[];
  nextCursor: string | null;
  /** Why these are not the newest posts of the city: it has none yet, or few ("poucos"), or the reader follows nobody ("seguindo"). */
  coldStart?: string;
  requiresLogin?: boolean;
  sponsored?: { title: string; body: string; link: string } | null;
  /** What the house itself has to say. */
  casa?: { id: string; titulo: string; texto: string; href: string; cta: string; icone: string; kicker: string } | null;
  grupos?: GrupoResumo[];
}

/** Something whose owner pays for more people to see it. */
export interface Boost {
  id: number;
  kind: 'professional' | 'market' | 'event' | 'video';
  /** The person for "professional", else the number of the thing. */
  ref_id: string;
  title: string;
  /** Where the thing has one. */
  picture?: string | null;
  views: number;
  target_views: number;
}

/** What is said to whoever wants to pay for one. */
export interface BoostRules {
  rules: string[];
  /** Why nobody can pay now. */
  fechado?: string;
  /** No charge needs a CPF or CNPJ. */
  semCpf?: boolean;
}

/** An open room as the feed and the city pages announce it. */
export interface GrupoResumo {
  id: number;
  nome: string;
  online: number;
  membros: number;
  /** Messages of the last seven days. */
  mensagens: number;
  /** The last message and who wrote it; empty where only members may read. */
  previa?: string;
  autor?: string;
  /** The picture of whoever wrote last. */
  foto?: string | null;
}

export interface Comment {
  id: number;
  /** The comment that this one answers; none for one on the post itself. */
  parent_id: number | null;
  author_sub: string;
  author_name: string;
  author_picture: string | null;
  badge: Badge | null;
  created_at: number;
  body: string;
  sticker_key: string | null;
  my_comment_reaction: 'like' | null;
  comment_likes: number;
  comment_views: number;
  comment_shares: number;
}

/** Some of a post's comments in the order in which they were written: the newest first page, then what came before. */
export interface CommentsOfPost {
  comments: Comment[];
  nextCursor: string | null;
  /** How many the post has. */
  total: number;
}

/** A post that many talk about or like; `score` says how many. */
export interface TrendingPost {
  id: number;
  body: string;
  media_type: string | null;
  author_name: string;
  badge: Person['badge'];
  score: number;
}

export interface Trending {
  hot: TrendingPost[];
  loved: TrendingPost[];
}

/** Somebody who wrote much lately. */
export interface Destaque extends Person {
  posts: number;
  comments: number;
}

/** What the page of a city shows. */
export interface CidadeResumo {
  cidade?: { nome: string };
  grupos: GrupoResumo[];
  eventos: { titulo: string; tipo: string; quando: number; local: string; interessados: number }[];
  profissionais: {
    nome: string;
    verificado: boolean;
    avatar: string | null;
    titulo: string;
    categoria: string;
    bairro: string;
    nota: number;
    avaliacoes: number;
  }[];
  marcas: Marca[];
}

export interface ConviteStats {
  /** How many friends make an ambassador. */
  meta: number;
  accepted: number;
  top: { name: string; n: number }[];
}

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

/** What a search finds. Only the lists that were asked for are filled. */
export interface Found {
  users: Person[];
  groups: { id: number; name: string; city: string; members: number }[];
  posts: Post[];
}

declare global {
  interface FeatureRecords {
    post: Post;
  }
}
