import { deviceStorage } from '../device/storage';

/**
 * Fetches the typefaces once the first screen stands. Until then a font of the device serves, set to nearly the same
 * width; from the second visit on they are there at once, and the page's head says so.
 */
export async function loadFonts() {
  await Promise.all(['1em "Plus Jakarta Sans Variable"', '1em "Fraunces Variable"'].map((font) => document.fonts.load(font)));
  document.documentElement.dataset.fonts = '';
  deviceStorage.set('vorale.fontes', '1');
}
