import { formatDay, startOfDay } from '../../common/dates';
import { esc } from '../../common/escape';
import { DAY_MS, MINUTE_MS } from '../../common/time';
import { html, Markup } from './html';
import { serverNow } from './net/clock';
import { profileUrl } from './ui/avatar';

/** Where a stored file is read. */
export const midiaUrl = (key: string | null | undefined, url?: string | null) => url || `/media/${encodeURIComponent(key ?? '')}`;

// Two regional letters, or a black flag followed by the letters of a region inside a country.
const RE_BANDEIRA = /[\u{1F1E6}-\u{1F1FF}]{2}|\u{1F3F4}[\u{E0061}-\u{E007A}]+\u{E007F}/gu;

/** Some systems draw a flag as two letters, so flags are pictures here. */
export const emojiBandeiras = (markup: Markup) =>
  new Markup(
    markup.text.replace(
      RE_BANDEIRA,
      (flag) => `<img class="emoji-bandeira" src="${urlBandeira(flag)}" alt="${flag}" loading="lazy" decoding="async">`,
    ),
  );

/** Where the drawing of a flag emoji is. */
export const urlBandeira = (flag: string) =>
  `/emoji/bandeiras/${Array.from(flag, (sign) => sign.codePointAt(0)?.toString(16)).join('-')}.svg`;

const TOKENS = /(https?:\/\/\S+)|(?<![a-zA-Z0-9_@])@([a-zA-Z0-9_.]{2,30})|(?<![a-zA-Z0-9_#\u00C0-\u024F])#([\p{L}\p{N}_]{2,40})/gu;

/** What people write, with its links, mentions, tags and flags. */
export function textoRico(text: string | null | undefined): Markup {
  const source = text ?? '';
  const parts: Markup[] = [];
  let done = 0;
  for (const found of source.matchAll(TOKENS)) {
    const [token, address, handle, tag] = found;
    parts.push(plain(source.slice(done, found.index)));
    done = found.index + token.length;
    if (address) {
      const shown = linkText(address);
      parts.push(
        shown ? html`<a class="post-link" href="${address}" target="_blank" rel="noopener nofollow">${shown}</a>` : plain(address),
      );
    } else if (handle) {
      parts.push(html`<a class="post-mention" href="${profileUrl(`@${handle}`)}">@${handle}</a>`);
    } else {
      parts.push(html`<button class="hashtag" data-tag="${tag}">#${tag}</button>`);
    }
  }
  parts.push(plain(source.slice(done)));
  return html`${parts}`;
}

/**
 * How a link reads: the site that it opens whole and as the browser calls it, and of the rest the beginning. Empty for an address
 * that names a site before an "@", where only a user's name stands.
 */
function linkText(address: string) {
  const url = URL.canParse(address) ? new URL(address) : null;
  if (!url || url.username || url.password) return '';
  const site = `${url.protocol}//${url.host}`;
  const shown = site + address.replace(/^https?:[/\\]*[^/\\?#]*/, '');
  const length = Math.max(site.length, 48);
  return shown.length > length ? `${shown.slice(0, length)}…` : shown;
}

const plain = (text: string) => emojiBandeiras(new Markup(esc(text)));

/** A city's name as far as its slug tells it: "Recife PE". */
export const spellSlug = (slug: string) => slug.split('-').map(capitalize).join(' ');

const capitalize = (word: string) => (word.length < 3 ? word.toUpperCase() : word.charAt(0).toUpperCase() + word.slice(1));

export const fmtCount = (count: number) => (count >= 1000 ? `${(count / 1000).toFixed(1).replace('.', ',')} mil` : String(count));

export function fmtDuracao(seconds: number | null | undefined) {
  if (seconds === undefined || !Number.isFinite(Number(seconds))) return 'tempo indeterminado';
  const whole = Math.max(0, Math.round(Number(seconds)));
  if (whole < 60) return `${whole}s`;
  const rest = whole % 60;
  return `${Math.floor(whole / 60)} min${rest ? ` ${rest}s` : ''}`;
}

/** A running clock: "02:05". */
export const fmtRelogio = (seconds: number) =>
  [seconds / 60, seconds % 60].map((part) => String(Math.floor(part)).padStart(2, '0')).join(':');

/** In days of the calendar: 0 today, -1 yesterday, 1 tomorrow. Rounded, because a day on which the clocks change has not 24 hours. */
export const daysFromToday = (time: number) => Math.round((startOfDay(time) - startOfDay(serverNow())) / DAY_MS);

/** How long ago, in a few letters: "agora", "12 min", "3 h", then the day. */
export function fmtTime(time: number) {
  const minutes = (serverNow() - time) / MINUTE_MS;
  if (minutes < 1) return 'agora';
  if (minutes < 60) return `${Math.floor(minutes)} min`;
  if (minutes < 1440) return `${Math.floor(minutes / 60)} h`;
  return formatDay(time);
}
