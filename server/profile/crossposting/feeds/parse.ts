import { createHash } from 'node:crypto';
import { setImmediate } from 'node:timers/promises';
import { decodeText, type Fetched } from './fetch';
import { type Parsed, parseApart } from './parse-apart';
import { plainText } from './plain-text';

/** What an item of a feed holds, whatever the feed's format. */
export interface FeedItem {
  /** Tells it from the feed's other items, for good. */
  key: string;
  title: string;
  summary: string;
  link: string;
  /** The address of its picture; empty without one. */
  image: string;
}

export interface Feed {
  name: string;
  /** In the feed's order, which has the newest first. */
  items: FeedItem[];
}

interface RawItem {
  id?: string;
  title?: string;
  /** HTML, the shorter first. */
  texts: (string | undefined)[];
  link?: string;
  images: (string | undefined)[];
}

type AtomEntry = NonNullable<Extract<Parsed, { format: 'atom' }>['feed']['entries']>[number];
type RssItem = NonNullable<Extract<Parsed, { format: 'rss' }>['feed']['items']>[number];

const MAX_ADDRESS_LENGTH = 1000;

export const digest = (text: string) => createHash('sha256').update(text).digest('base64url');

/** Reads a document as RSS or Atom; undefined when it is neither. */
export async function parseDocument({ url, ...document }: Fetched): Promise<Feed | undefined> {
  const text = decodeText(document);
  const parsed = /^\s*<(!doctype\s+)?html\b/i.test(text) ? undefined : await parseApart(text); // a site's front page is long
  if (!parsed) return undefined;
  const { format, feed } = parsed;
  const raw =
    format === 'atom'
      ? feed.entries?.map(readEntry)
      : format === 'rss'
        ? feed.items?.map(readRssItem)
        : format === 'rdf'
          ? feed.items?.map(readRdfItem)
          : undefined;
  if (format === 'json') return undefined;
  const name = oneLine(format === 'atom' ? feed.title?.value : feed.title).slice(0, 120);
  const items = new Map<string, FeedItem>(); // some feeds hold an item twice
  for (const one of raw ?? []) {
    const item = normalise(one, url);
    if (!items.has(item.key)) items.set(item.key, item);
    await setImmediate(); // others are answered between two items
  }
  return { name, items: [...items.values()] };
}

const readEntry = ({ id, title, summary, content, links = [], media }: AtomEntry): RawItem => ({
  id,
  title: title?.value,
  texts: [summary?.value, content?.value, descriptionOf(media)],
  link: (links.find(({ rel = 'alternate' }) => rel === 'alternate') ?? links[0])?.href,
  images: [...picturesOf(media), links.find(({ rel, type }) => rel === 'enclosure' && type?.startsWith('image/'))?.href],
});

const readRssItem = ({ guid, title, description, content, link, enclosures = [], media }: RssItem): RawItem => ({
  id: guid?.value,
  title,
  texts: [description, content?.encoded, descriptionOf(media)],
  link: link ?? (guid?.isPermaLink === false ? undefined : guid?.value),
  images: [...picturesOf(media), enclosures.find(({ type }) => type?.startsWith('image/'))?.url],
});

const readRdfItem = ({ title, description, link }: Pick<RssItem, 'title' | 'description' | 'link'>): RawItem => ({
  title,
  texts: [description],
  link,
  images: [],
});

type Media = RssItem['media'];

/** A channel's video has its picture and its text in a group, and often nowhere else. */
const layersOf = (media: Media) => [media, ...(media?.groups ?? [])];

const descriptionOf = (media: Media) => layersOf(media).find((layer) => layer?.description)?.description?.value;

/** The media that an item names, the widest picture first. */
function picturesOf(media: Media) {
  const isPicture = ({ url = '', type, medium }: { url?: string; type?: string; medium?: string }) =>
    medium === 'image' || type?.startsWith('image/') || /\.(jpe?g|png|webp)(\?|$)/i.test(url);
  const pictures = layersOf(media)
    .flatMap((layer) => layer?.contents ?? [])
    .filter(isPicture)
    .sort((one, other) => (other.width ?? 0) - (one.width ?? 0));
  return [pictures[0]?.url, layersOf(media).find((layer) => layer?.thumbnails)?.thumbnails?.[0]?.url];
}

const oneLine = (markup = '') => plainText(markup).replace(/\s+/g, ' ');

function normalise({ id, title, texts, link, images }: RawItem, base: string): FeedItem {
  const summary = texts.map((text) => plainText(text ?? '')).find((text) => text) ?? '';
  const inText = texts.map((text) => /<img\b[^<>]*\ssrc=["']([^"']+)/i.exec(text ?? '')?.[1]?.replaceAll('&amp;', '&'));
  return {
    key: digest(id || link || `${title} ${summary}`),
    title: oneLine(title),
    summary,
    link: webAddress(link, base),
    image: [...images, ...inText].map((address) => webAddress(address, base)).find((address) => address) ?? '',
  };
}

/** An absolute address of the web; empty without one that anybody would show. */
export function webAddress(address: string | undefined, base: string) {
  const url = address && URL.canParse(address.trim(), base) ? new URL(address.trim(), base) : undefined;
  return url && /^https?:$/.test(url.protocol) && url.href.length <= MAX_ADDRESS_LENGTH ? url.href : '';
}
