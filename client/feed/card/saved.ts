import { $ } from '../../shell/dom/query';
import { fmtCount } from '../../shell/format';
import { get } from '../../shell/request';
import { state } from '../../shell/state';

/** Loads which posts the person has saved, and marks the cards that are drawn already. */
export async function carregarSalvos() {
  const { ids } = await get<{ ids: (number | string)[] }>('/api/saved/ids');
  state.savedIds = new Set(ids.map(Number));
  ajeitarContagemSalvos();
  for (const card of document.querySelectorAll<HTMLElement>('[data-post-id]')) drawSaveButton(card);
}

export function drawSaveButton(card: HTMLElement) {
  const saved = state.savedIds.has(Number(card.dataset.postId));
  const label = saved ? 'Salvo' : 'Salvar';
  Object.assign($('[data-save]', card) ?? {}, { ariaPressed: String(saved), ariaLabel: label, title: label });
}

/** Writes the number of saved posts on the profile's tab, where that is drawn. */
export function ajeitarContagemSalvos() {
  $('#pc-saved')?.replaceChildren(fmtCount(state.savedIds.size));
}
