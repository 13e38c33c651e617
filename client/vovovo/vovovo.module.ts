import { mostrarVovovoMatch } from './match';

// The dating section is fetched when something needs it first, and others find by name what it offers them.
window.mostrarVovovoMatch = mostrarVovovoMatch;
