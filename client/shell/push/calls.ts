import { garantirScript } from '../boot/modules';
import { wait } from '../dom/timing';
import { state } from '../state';
import { wasAnswered } from '../worker/tapped';

/** Answers a call on whose notice somebody has tapped "Atender"; any other rings on screen. */
export async function openCall(id: number | string, answered: boolean) {
  await garantirScript('voz');
  for (let i = 0; i < 25 && !window.Voz?.atenderPorId; i++) await wait(100);
  if (answered) window.Voz?.atenderPorId?.(id);
  else window.Voz?.mostrarChamadaPorId?.(id);
}

let answered = false;

/** A tapped call notice has opened the app: its address says which call. */
export async function responderChamadaDaUrl() {
  const query = new URLSearchParams(location.search);
  const chamada = query.get('chamada');
  if (answered || !state.user || !chamada) return;
  answered = true;
  const acao = query.get('acao');
  query.delete('chamada');
  query.delete('acao');
  history.replaceState(history.state, '', location.pathname + (query.size ? `?${query}` : ''));
  await openCall(chamada, acao === 'aceitar' && (await wasAnswered(chamada).catch(() => false)));
}
