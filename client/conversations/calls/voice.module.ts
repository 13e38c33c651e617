import { state } from '../../shell/state';
import { aoReceberPush, atenderPorId, encerrar, encerrarPorPush, handleCallEvent, ligar, mostrarChamadaPorId, recusarPorId } from './call';
import { carregarIce } from './connection';
import { entrarSala, handleRoomEvent, sairSala, salaAtual } from './room';
import { renderSala } from './room-card';
import { isListening, listen, poll } from './signals';
import { garantirSons } from './sounds';

/** Lets calls arrive, for whoever is signed in. */
function iniciar() {
  if (!state.user || isListening()) return;
  listen((event) => ('sala' in event ? handleRoomEvent(event) : handleCallEvent(event)));
  void carregarIce();
  void garantirSons().then((sons) => sons && afterGesture(sons.preparar));
}

/** A phone plays nothing before the first tap. */
function afterGesture(work: () => unknown) {
  if (navigator.userActivation?.hasBeenActive) return work();
  // When the finger lifts: one that goes down to scroll allows no sound, and the list would stumble over the work.
  for (const gesture of ['pointerup', 'keydown']) addEventListener(gesture, work, { once: true });
}

const catchUp = () => !document.hidden && isListening() && poll();
document.addEventListener('visibilitychange', catchUp);
addEventListener('online', catchUp);

const voz = {
  iniciar,
  ligar,
  aoReceberPush,
  mostrarChamadaPorId,
  atenderPorId,
  recusarPorId,
  encerrarPorPush,
  entrarSala,
  sairSala,
  salaAtual,
  renderSala,
  encerrar: () => encerrar(),
};

/** Voice calls and voice rooms. Pages load this file when they need it. */
export type Voz = typeof voz;

window.Voz = voz;

declare global {
  interface Window {
    /** Voice calls and voice rooms, once their module has run. */
    Voz?: Voz;
  }
}
