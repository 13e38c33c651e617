import { must } from '../../../shell/dom/query';
import { ajustes, marcarTema, onSystemTheme, salvarAjustes } from '../settings';

/** Draws the page light or dark, or as the device is. */
function aplicarTema(valor: string) {
  ajustes.tema = valor === 'claro' || valor === 'escuro' ? valor : 'automatico';
  const isDark = marcarTema();
  must<HTMLSelectElement>('#cfgTema').value = ajustes.tema;
  for (const button of lobbyButtons()) button.ariaPressed = String(button.dataset.tema === (isDark ? 'escuro' : 'claro'));
  salvarAjustes();
}

/** A guest chooses in the lobby. */
const lobbyButtons = () => document.querySelectorAll<HTMLElement>('[data-tema]');

export function wireAppearance() {
  must<HTMLSelectElement>('#cfgTema').addEventListener('change', ({ target }) => aplicarTema((target as HTMLSelectElement).value));
  for (const button of lobbyButtons()) button.addEventListener('click', () => aplicarTema(button.dataset.tema ?? ''));
  onSystemTheme(() => aplicarTema(ajustes.tema));
  aplicarTema(ajustes.tema);
}
