import { html } from '../../shell/html';
import { icon } from '../../shell/ui/icon';
import type { Group } from './records';

/** By a room's theme, else by its kind. */
const ICONS: Partial<Record<string, string>> = {
  politica: 'megaphone',
  futebol: 'flag',
  tecnologia: 'zap',
  relacionamentos: 'heart',
  empreendedorismo: 'trending-up',
  musica: 'music',
  religiao: 'sun',
  cidade: 'map-pin',
  bairro: 'map-pin',
  profissao: 'briefcase',
  esporte: 'bike',
  estudo: 'newspaper',
  encontro: 'sparkles',
};

export function roomAvatar({ tipo, tema, kind }: Group) {
  const name = tipo === 'privada' ? 'users' : (ICONS[tema] ?? ICONS[kind] ?? 'message-circle');
  return html`<span class="avatar thing" data-area="chat" aria-hidden="true">${icon(name)}</span>`;
}
