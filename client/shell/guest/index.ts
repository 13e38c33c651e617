import { irParaEntrar } from '../return';

/** Invites a guest to join, with words that fit what they tried. */
export function abrirModalCadastro(_motivo?: string) {
  void irParaEntrar();
}

/** What a screen calls when a guest tries something that needs an account. */
export function showSignInHint(motivo?: string) {
  abrirModalCadastro(motivo);
}
