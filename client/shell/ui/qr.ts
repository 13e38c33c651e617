import qrcode from 'qrcode-generator';
import { html } from '../html';

qrcode.stringToBytes = (text) => [...new TextEncoder().encode(text)]; // its default loses accents

/** The margin that readers need around a code, in modules. */
const QUIET_ZONE = 4;

/** More than a screen needs, so that no edge blurs. */
const MODULE_PX = 8;

/**
 * Draws a text as a code for cameras, `size` pixels wide: dark on white in every theme, as readers expect it. A browser that darkens
 * pages by itself leaves a picture alone, and would paint a drawing white on white.
 */
export function qrCode(text: string, size: number, label: string) {
  const code = qrcode(0, 'M');
  code.addData(text);
  code.make();
  return html`<img src="${code.createDataURL(MODULE_PX, QUIET_ZONE * MODULE_PX)}" alt="${label}" width="${size}" height="${size}">`;
}
