import { must } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import { get } from '../../shell/request';
import { state } from '../../shell/state';
import { badgeIco } from '../../shell/ui/icon';
import type { SeloStatus } from '../badge/records';
import type { Profile } from '../records';
import { perfil } from './state';
import { view } from './view';

const line = must('#perfil-selo', view);

const numericDate = new Intl.DateTimeFormat('pt-BR');

/** On one's own profile, one line says how the paid badge stands. It only decorates: without an answer there is none. */
export async function pintarMeuSelo(data: Profile) {
  const isShown = data.isMe && !data.trazi && !!state.user;
  line.hidden = !isShown; // its room is kept until the answer is there
  const status = isShown && (await get<SeloStatus>('/api/selo/status').catch(() => null));
  if (perfil.data !== data) return;
  line.hidden = !status;
  if (status) put(line, badgeLine(status));
}

const badgeLine = ({ seloAtivo, badgeUntil }: SeloStatus) =>
  seloAtivo
    ? html`${badgeIco('azul')}<b>Rove Divi</b> <span class="grow">ativo${badgeUntil && ` até ${numericDate.format(badgeUntil)}`}</span> ${badgeUntil && html`<a class="link" href="/selo">Renovar</a>`}`
    : html`<b>Rove Divi</b> <span class="grow">verificação, destaque e limites maiores</span> <a class="link" href="/selo" data-action="abrir-selo-rapido" data-plano="anual">Ver planos</a>`;
