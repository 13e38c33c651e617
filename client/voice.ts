import {
  aoReceberPush,
  atenderPorId,
  encerrar,
  encerrarPorPush,
  hearOfCall,
  ligar,
  mostrarChamadaPorId,
  recusarPorId,
} from './conversations/calls/call';
import { carregarIce } from './conversations/calls/connection';
import { entrarSala, hearOfRoom, sairSala, salaAtual } from './conversations/calls/room';
import { renderSala } from './conversations/calls/room-card';
import { isListening, listen, poll } from './conversations/calls/signals';
import { garantirSons } from './conversations/calls/sounds';
import { state } from './shell/state';

/** Lets calls arrive, for whoever is signed in. */
function iniciar() {
  if (!state.user || isListening()) return;
  listen((event) => ('sala' in event ? hearOfRoom(event) : hearOfCall(event)));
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
