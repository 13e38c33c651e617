import { must } from '../shell/dom/query';
import { put } from '../shell/html';
import { choosePresence, choosesOnline } from '../shell/presence';
import { tabs } from '../shell/ui/tabs';
import { wireCards } from './cards';
import { atualizarPresenca, drawPresenceChoice } from './core/presence';
import { wireDirectory } from './directory';
import { sincronizarMini } from './mini';
import { wireOffer } from './notes/offer';
import { wireRecorder } from './notes/recorder';
import { wirePanel } from './panel/controls';
import { renderPainel } from './panel/panel';
import { atualizarPtt } from './panel/talk-button';
import { definirRegiao, preencherRegiao } from './scan/region';
import { atualizarEscuta, wireListening } from './scan/switch';
import { onDraw } from './state';
import view from './view.html';
import './screen.css';
import './panel/device.css';
import './notes/notes.css';

let ligado = false;

/** Puts the screen into its view and wires its controls; once for each page. */
export function ligarInterface() {
  if (ligado) return;
  ligado = true;
  put(must('#view-radio'), view);
  tabs<'amador' | 'recados'>(must('#radio-modos'))('amador');
  wirePanel();
  wireOffer();
  wireRecorder();
  wireListening();
  wireCards();
  wireDirectory();
  must<HTMLSelectElement>('#radio-regiao-select').addEventListener('change', ({ target }) =>
    definirRegiao((target as HTMLSelectElement).value),
  );
  must('#radio-presenca-toggle').addEventListener('click', () => {
    choosePresence(!choosesOnline());
    drawPresenceChoice();
    void atualizarPresenca();
  });

  onDraw('screen', render);
  onDraw('panel', renderPainel);
  onDraw('panel', sincronizarMini);
  onDraw('talkButton', atualizarPtt);
  onDraw('listening', atualizarEscuta);
  render();
}

function render() {
  preencherRegiao();
  renderPainel();
  sincronizarMini();
  atualizarEscuta();
  drawPresenceChoice();
}
