import { joined } from '../../../../common/text';
import { cidadeLabel } from '../../../shell/city';
import { must } from '../../../shell/dom/query';
import { html, put } from '../../../shell/html';
import { get } from '../../../shell/request';
import { face, profileUrl } from '../../../shell/ui/avatar';
import { badgeIco } from '../../../shell/ui/icon';
import type { DmMessages } from '../records';
import { dm, type Peer } from '../state';
import { dayLabel } from './days';
import { view } from './view';

const link = must('#pr-peer', view);
const picture = must('#pr-peer-avatar-wrap', view);
const heading = must('#pr-peer-name', view);
const status = must('#pr-peer-status', view);
const callButton = must('#pr-call-btn', view);
const log = must('#dm-messages', view);

/** Resets the header until the profile has arrived; the list knows the name and the picture. */
export function clearPeer() {
  const listed = dm.convs?.find(({ id }) => id === dm.convId);
  dm.peer = null;
  document.title = 'Conversa';
  callButton.hidden = false;
  link.removeAttribute('href');
  const name = listed?.peer_name;
  put(heading, name ? html`<bdi class="cut">${name}</bdi>` : html`<span class="skeleton" aria-hidden="true">Quem é</span>`);
  put(picture, face(name, listed?.peer_picture));
  picture.classList.toggle('skeleton', !name);
  drawPeerStatus(false);
}

export function drawPeerStatus(typing: boolean) {
  const { oficial, closed, city, username, created_at = 0 } = dm.peer ?? {};
  const who = joined(username && `@${username}`, city && cidadeLabel(city)); // two may have one name
  const idle = closed ? 'conversa encerrada' : oficial ? 'perfil oficial · fale por mensagem' : who;
  const text = !dm.peer ? '' : typing ? 'digitando…' : idle;
  status.classList.toggle('typing-now', text === 'digitando…');
  if (status.textContent !== text) status.textContent = text;
  // Above the first message, which may be from somebody who calls themselves a bank.
  log.dataset.since = username && !oficial ? `@${username} está na Voralê desde ${dayLabel(created_at).toLowerCase()}` : '';
}

/** Fetches the other person's profile and fills the header. After a failure the next poll tries again. */
export async function loadPeer(sub: string) {
  const path = `/api/profile?sub=${encodeURIComponent(sub)}`;
  const reply = await get<{ profile?: Omit<Peer, 'oficial'>; oficial?: boolean }>(path, { signal: dm.signal }).catch(() => null);
  if (dm.peer || !reply?.profile) return;
  drawPeer({ ...reply.profile, oficial: reply.oficial === true }, profileUrl(sub));
}

/** For a conversation of which only reading is left. The name leads to where the other one can still be rated and reported, if they are there. */
export function drawClosedPeer(sub: string, { name, isGone }: NonNullable<DmMessages['closed']>) {
  if (dm.peer?.closed) return;
  const address = isGone ? '' : `/loja/${encodeURIComponent(sub)}`;
  must('#pr-closed span > span', view).hidden = isGone;
  must('#pr-closed a', view).setAttribute('href', address);
  drawPeer({ sub, name, badge: null, picture: null, city: '', username: '', created_at: 0, oficial: false, closed: true }, address);
}

function drawPeer(peer: Peer, address: string) {
  dm.peer = peer;
  const { name, badge } = peer;
  if (address) link.setAttribute('href', address);
  put(heading, html`<bdi class="cut">${name || '…'}</bdi>${badgeIco(badge)}`);
  put(picture, face(name, dm.peer.picture));
  picture.classList.remove('skeleton');
  callButton.hidden = dm.peer.oficial;
  document.title = name ? `${name} — Devu Vave` : 'Conversa';
  drawPeerStatus(false);
  if (name) for (const quoted of view.querySelectorAll('[data-peer-name]')) quoted.textContent = name;
}
