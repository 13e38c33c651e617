import { desligar, entrar } from './core/channel';
import { parar } from './core/events';
import { soltar } from './core/floor';
import { abrir } from './core/opening';
import { alternarMudo } from './panel/controls';
import { ligarInterface } from './screen';

const radio = {
  /** Called by the router each time the view is shown; its signal aborts when the view is left. */
  abrir(view?: AbortSignal) {
    ligarInterface();
    view?.addEventListener('abort', soltar); // a button that is gone does not learn that it is let go
    return abrir();
  },
  entrar,
  sair: desligar,
  parar,
  alternarMudo,
};

window.Radio = radio;

declare global {
  interface Window {
    /** The radio, once its module has been loaded. */
    Radio?: typeof radio;
  }
}
