import { desligar, entrar } from './core/channel';
import { parar } from './core/events';
import { abrir } from './core/opening';
import { alternarMudo } from './panel/controls';
import { ligarInterface } from './screen';

const radio = {
  /** Called by the router each time the view is shown. */
  abrir() {
    ligarInterface();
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
