import { emojiBandeiras } from '../../shell/format';
import { html } from '../../shell/html';

const ADDRESS = /(https?:\/\/\S+)/;

/** What somebody wrote, with its flags. An address of this site opens what it names; any other stays text, since anybody can send one. */
export const messageText = (body: string) =>
  html`<span class="text">${emojiBandeiras(html`${body.split(ADDRESS).map((part, i) => (i % 2 ? ownLink(part) : part))}`)}</span>`;

function ownLink(address: string) {
  const url = URL.canParse(address) ? new URL(address) : null;
  return url?.origin === location.origin ? html`<a href="${url.pathname}${url.search}${url.hash}">${address}</a>` : address;
}
