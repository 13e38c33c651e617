import { html, put } from '../../shell/html';
import { get, isUnauthorized } from '../../shell/request';
import { state } from '../../shell/state';
import { retryBlock } from '../../shell/ui/retry';
import type { LimitesDiarios } from './records';
import { part } from './view';

const limitRow = ({ rotulo, usado, limite }: LimitesDiarios['acoes'][number]) => html`
  <div class="limit">
    <p><b>${rotulo}</b> <span class="meta">${usado} de ${limite}</span></p>
    <progress class="meter" max="100" value="${Math.min(100, Math.round((usado / Math.max(1, limite)) * 100))}" aria-label="${rotulo}"></progress>
  </div>`;

/** Shows how much of today's limits is used up. */
export async function carregarLimitesDiarios(signal?: AbortSignal) {
  const [list, note] = [part('cfg-limites-lista'), part('cfg-limites-nota')];
  const showGuest = () => {
    put(list, html`<p>Entre na Voralê para acompanhar seus limites do dia.</p>`);
    note.textContent = '';
  };
  if (!state.user) return showGuest();
  try {
    const { acoes, selo } = await get<LimitesDiarios>('/api/limits', { signal });
    put(list, html`${acoes.map(limitRow)}`);
    note.textContent = selo
      ? 'Rove Divi ativo: seus limites diários estão ampliados nestas ações.'
      : 'O uso normal nunca chega perto disso. Com o Rove Divi, os limites ficam várias vezes maiores.';
  } catch (error) {
    if (signal?.aborted) return;
    if (isUnauthorized(error)) return showGuest();
    list.replaceChildren(retryBlock('Seus limites não chegaram agora.', carregarLimitesDiarios));
  }
}
