import { rotuloSala } from '../../../../common/rooms';
import { quoted } from '../../../../common/text';
import { html, type Markup } from '../../../shell/html';
import { roomAvatar } from '../avatar';
import { nomeCidade } from '../city-name';
import type { Group } from '../records';

const card = (group: Group, content: Markup) => html`
  <a class="row room-card" href="/grupos/${group.id}">${roomAvatar(group)}<span class="grow">${content}</span></a>`;

/** How many people are present, behind a dot that is lit when there are any. */
export const onlineCount = (online: number) => html`<span class="presence-dot ${online > 0 && 'on'}"></span>${online || 0} online`;

/** An open room: its subject, who is there, and the latest message. */
export const renderSalaCard = (group: Group) =>
  card(
    group,
    html`
      <span class="name cut"><bdi>${group.name}</bdi></span>
      <span class="meta cut"><span class="subject">${rotuloSala(group)}</span> · ${onlineCount(group.online)} · ${nomeCidade(group.city)}</span>
      <span class="meta cut"><bdi>${group.about || 'Conversa aberta por texto.'}</bdi></span>
      <span class="meta cut last-message">${group.last_message ? html`<bdi>${quoted(group.last_message, 70)}</bdi>` : 'Sala nova — comece a conversa'}</span>`,
  );

export const renderGrupoPrivadoCard = (group: Group) =>
  card(
    group,
    html`
      <span class="name cut"><bdi>${group.name}</bdi></span>
      <span class="meta cut"><span class="subject">Privado com voz</span> · ${group.members} membro(s)${group.online > 0 && html` · ${onlineCount(group.online)}`}</span>
      ${group.about && html`<span class="meta cut"><bdi>${group.about}</bdi></span>`}`,
  );
