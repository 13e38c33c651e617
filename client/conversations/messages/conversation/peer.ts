import { html, put } from '../../../shell/html';
import { api } from '../../../shell/request';
import { cidadeLabel } from '../../../shell/session';
import { face } from '../icons';
import { dm, isLate, type Peer } from '../state';
import { part } from './view';

const call = part('pr-call-btn');

/** The head of a conversation whose other side is not known yet. */
export function clearPeer() {
  dm.peer = null;
  document.title = 'Conversa';
  call.hidden = false;
  part('pr-peer').removeAttribute('href');
  part('pr-peer-name').textContent = '…';
  part('pr-peer-avatar-wrap').textContent = '?';
  drawStatus(false);
}

export function drawStatus(typing: boolean) {
  const status = part('pr-peer-status');
  const { oficial, city } = dm.peer ?? {};
  const usual = oficial ? 'perfil oficial · fale por mensagem' : city ? cidadeLabel(city) : 'no Devu Vave';
  const text = !dm.peer ? '' : typing ? 'digitando…' : usual;
  status.classList.toggle('typing-now', text === 'digitando…');
  if (status.textContent !== text) status.textContent = text;
}

/** Asks who the other person is and fills the head of the conversation. Where that fails, the next poll tries again. */
export async function loadPeer(sub: string) {
  const mine = dm.opened;
  const reply = await api<{ profile?: Omit<Peer, 'oficial'>; oficial?: boolean }>(`/api/profile?sub=${encodeURIComponent(sub)}`).catch(
    () => null,
  );
  if (isLate(mine) || dm.peer || !reply?.profile) return;
  dm.peer = { ...reply.profile, oficial: reply.oficial === true };
  const { name, picture, oficial } = dm.peer;
  part('pr-peer').setAttribute('href', `/perfil?u=${encodeURIComponent(sub)}`);
  put(part('pr-peer-name'), html`<bdi>${name || '…'}</bdi>`);
  put(part('pr-peer-avatar-wrap'), face(name, picture));
  call.hidden = oficial;
  document.title = name ? `${name} — Devu Vave` : 'Conversa';
  drawStatus(false);
  if (name) for (const quoted of part('dm-messages').querySelectorAll('[data-peer-name]')) quoted.textContent = name;
}
