import qrcode from 'qrcode-generator';
import { html } from '../html';

qrcode.stringToBytes = (text) => [...new TextEncoder().encode(text)]; // its default loses accents

/** The margin that readers need around a code, in modules. */
const QUIET_ZONE = 4;

/** Draws a text as a code for cameras, `size` pixels wide: dark on white in every theme, as readers expect it. */
export function qrCode(text: string, size: number, label: string) {
  const code = qrcode(0, 'M');
  code.addData(text);
  code.make();
  const count = code.getModuleCount();
  const dots = Array.from({ length: count ** 2 }, (_, i) => [i % count, Math.floor(i / count)] as const)
    .filter(([x, y]) => code.isDark(y, x))
    .map(([x, y]) => `M${x} ${y}h1v1h-1z`);
  const whole = count + 2 * QUIET_ZONE;
  return html`
    <svg role="img" aria-label="${label}" width="${size}" height="${size}" viewBox="${-QUIET_ZONE} ${-QUIET_ZONE} ${whole} ${whole}" shape-rendering="crispEdges">
      <path fill="#fff" d="M${-QUIET_ZONE} ${-QUIET_ZONE}h${whole}v${whole}h${-whole}z"/><path d="${dots.join('')}"/>
    </svg>`;
}
