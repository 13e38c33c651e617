import { mostrarVovovoMatch } from './match';
import type { VovovoPerfil } from './records';

// Loaded on demand; other features call it through `window`.
window.mostrarVovovoMatch = mostrarVovovoMatch;

declare global {
  interface Window {
    /** Shows the match overlay. */
    mostrarVovovoMatch?: typeof mostrarVovovoMatch;
    /** Fills the dating card of the settings. */
    carregarFormVovovo?(): unknown;
    vovovoApp?: { perfil: VovovoPerfil | null };
  }
}
