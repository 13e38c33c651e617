import { documents } from '../../shell/boot/documents';
import { emojiBandeiras } from '../../shell/format';
import { html } from '../../shell/html';

const ADDRESS = /(https?:\/\/\S+)/;

/** What somebody wrote, with its flags. An address of this site opens what it names; any other stays text, since anybody can send one. */
export const messageText = (body: string) =>
  html`<span class="text">${emojiBandeiras(html`${body.split(ADDRESS).map((part, i) => (i % 2 ? ownLink(part) : part))}`)}</span>`;

/** A document of its own, such as a store's page, opens beside the conversation: in its place it would end a call. */
function ownLink(address: string) {
  const url = URL.canParse(address) ? new URL(address) : null;
  if (url?.origin !== location.origin) return address;
  const { pathname, search, hash } = url;
  return html`<a href="${pathname + search + hash}" ${documents.test(pathname) && html`target="_blank"`}>${address}</a>`;
}
