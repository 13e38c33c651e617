import { garantirScript } from './modules';
import { state } from './state';

const wait = (ms: number) => new Promise((resolve) => window.setTimeout(resolve, ms));

/** Answers or refuses a call that a notice led to; without a choice it rings on screen. */
export async function openCall(id: number | string, acao?: string | null) {
  await garantirScript('voz');
  for (let i = 0; i < 25 && !window.Voz?.atenderPorId; i++) await wait(100);
  if (acao === 'recusar') window.Voz?.recusarPorId?.(id);
  else if (acao === 'aceitar') window.Voz?.atenderPorId?.(id);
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
  await openCall(chamada, acao);
}
