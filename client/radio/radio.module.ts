import { ligarInterface } from './screen';

const radio = {
  /** Called by the router each time the view is shown. */
  abrir: async () => ligarInterface(),
  sair: async () => {},
  alternarMudo() {},
};

window.Radio = radio;

declare global {
  interface Window {
    /** The radio, once its module has been loaded. */
    Radio?: typeof radio;
  }
}
