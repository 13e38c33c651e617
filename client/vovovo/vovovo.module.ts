import { mostrarVovovoMatch } from './match';
import type { VovovoPerfil } from './records';

// The dating section is fetched when something needs it first, and others find by name what it offers them.
window.mostrarVovovoMatch = mostrarVovovoMatch;

declare global {
  interface Window {
    /** Tells two people that they are a match. */
    mostrarVovovoMatch?: typeof mostrarVovovoMatch;
    /** Fills the dating card of the settings. */
    carregarFormVovovo?(): unknown;
    vovovoApp?: { perfil: VovovoPerfil | null };
  }
}
