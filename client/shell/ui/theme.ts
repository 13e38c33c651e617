import { deviceStorage } from '../device/storage';
import { $ } from '../dom/query';

const THEME_KEY = 'vorale-theme';
type Theme = 'light' | 'dark';

/** The colour of the browser's bar. */
const COR_BARRA = { light: '#EEF4F0', dark: '#05251D' };

/** Shows a theme without storing it. The page's head has already set one, before the first frame. */
export function applyTheme(theme: Theme) {
  document.documentElement.dataset.theme = theme;
  document.body.classList.toggle('trazi-dark', theme === 'dark');
  aplicarCorDaBarra(theme);
  const button = $('#btn-theme');
  if (!button) return;
  button.ariaLabel = theme === 'dark' ? 'Mudar para modo claro' : 'Mudar para modo escuro';
  button.title = theme === 'dark' ? 'Modo claro' : 'Modo escuro';
  $('use', button)?.setAttribute('href', theme === 'dark' ? '#i-sun' : '#i-moon');
}

function aplicarCorDaBarra(theme: Theme) {
  const color = COR_BARRA[theme] ?? COR_BARRA.light; // anything may be stored
  for (const meta of document.querySelectorAll<HTMLMetaElement>('meta[name=theme-color]')) meta.content = color;
}

/** Shows a theme and stores it on this device. */
export function setTheme(theme: Theme) {
  deviceStorage.set(THEME_KEY, theme);
  applyTheme(theme);
}

export const toggleTheme = () => setTheme(document.documentElement.dataset.theme === 'dark' ? 'light' : 'dark');

export function startTheme() {
  applyTheme(document.documentElement.dataset.theme as Theme);
  $('#btn-theme')?.addEventListener('click', toggleTheme);
  matchMedia('(prefers-color-scheme: dark)').addEventListener('change', ({ matches }) => {
    if (!deviceStorage.get(THEME_KEY)) applyTheme(matches ? 'dark' : 'light');
  });
}
