import { html, put } from '../../shell/html';
import type { TrConector } from '../records';
import { inView, TR } from './state';

const TR_ESTADO: Record<string, string> = { pronto: 'pronto', sem_credencial: 'aguardando credencial', planejado: 'planejado' };
const LOOKS: Record<string, string> = { pronto: 'success', sem_credencial: 'warning' };

const TR_CAPACIDADE: Record<string, string> = {
  captar: 'capta',
  publicar: 'publica',
  sincronizar: 'sincroniza',
  importar_midia: 'importa mídia',
  distribuir: 'distribui',
  atualizar: 'atualiza',
};

function connector({ nome, direcao, capacidades, metodo, estado }: TrConector) {
  const isInput = direcao.includes('entrada');
  const direction = isInput && direcao.includes('saida') ? 'entrada e saída' : isInput ? 'entrada' : 'saída';
  const detail = [direction, ...capacidades.map((one) => TR_CAPACIDADE[one] ?? one), metodo].join(' · ');
  return html`
    <div class="row"><span class="grow"><span class="name">${nome}</span><span class="meta">${detail}</span></span><span class="tag ${LOOKS[estado]}">${TR_ESTADO[estado] ?? estado}</span></div>`;
}

/** Draws what each network can do here, and whether it can do so now. */
export function trRenderConectores() {
  const { conectores = [] } = TR.estado ?? {};
  put(
    inView('#tr-conectores'),
    conectores.length ? html`${conectores.map(connector)}` : html`<p class="meta">Nenhum conector disponível.</p>`,
  );
}
