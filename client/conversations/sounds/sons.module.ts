import {
  atendeu,
  chamando,
  desligou,
  mensagem,
  pararChamando,
  pararServico,
  pararToque,
  pararTudo,
  preparar,
  servico,
  toque,
} from './player';

/**
 * The sounds of calls and of the panels of drivers and shops. Pages load this file by its address when they need it. Each is
 * named, because `import *` would cost the first screen a script: the bundler's helper, which all modules share.
 */
const player = {
  atendeu,
  chamando,
  desligou,
  mensagem,
  pararChamando,
  pararServico,
  pararToque,
  pararTudo,
  preparar,
  servico,
  toque,
};

export type Sons = typeof player;

window.Sons = player;

declare global {
  interface Window {
    /** The sounds of calls and panels, once their module has run. */
    Sons?: Sons;
  }
}
