import { VoraleLiveEffects } from '../../client/publish/effects';

/** What each colour filter does to one pixel, in plain arithmetic. Colours go from 0 to 1. */
type Colour = [red: number, green: number, blue: number];

const limit = (value: number) => Math.min(1, Math.max(0, value));
const each = (c: Colour, change: (value: number, channel: number) => number) => c.map(change) as Colour;
const mix = (c: Colour, other: Colour, t: number) => each(c, (value, i) => value * (1 - t) + (other[i] as number) * t);
const plus = (c: Colour, other: Colour, t: number) => each(c, (value, i) => limit(value + (other[i] as number) * t));
const light = ([r, g, b]: Colour) => 0.299 * r + 0.587 * g + 0.114 * b;
const grey = (c: Colour): Colour => [light(c), light(c), light(c)];

function adjust(c: Colour, saturation: number, lightness: number, contrast: number): Colour {
  const [high, low] = [Math.max(...c), Math.min(...c)];
  const d = high - low;
  const [r, g, b] = c;
  const l = (high + low) / 2;
  const s = d > 0.001 ? d / (l < 0.5 ? high + low : 2 - high - low) : 0;
  const sixth = d <= 0.001 ? 0 : high === r ? (g - b) / d + (g < b ? 6 : 0) : high === g ? (b - r) / d + 2 : (r - g) / d + 4;
  const [newS, newL] = [limit(s * saturation), limit(l * lightness)];
  // The same colour by another way: how far each channel is from the lightness.
  const reach = newS * Math.min(newL, 1 - newL);
  const channel = (n: number) => {
    const k = (n + sixth * 2) % 12;
    return newL - reach * Math.max(-1, Math.min(k - 3, 9 - k, 1));
  };
  return each([channel(0), channel(8), channel(4)], (value) => limit((value - 0.5) * contrast + 0.5));
}

const FILTERS: Record<string, (c: Colour, a: number) => Colour> = {
  cinema_teal([r, g, b], a) {
    const [x, ...rest] = adjust([0.78 * r, 1.08 * g, 1.22 * b], 1.1, 0.95, 1.18);
    return [x * (1 - 0.4 * 0.3 * a), ...rest];
  },
  vintage: (c, a) => each(mix(adjust(c, 0.75, 0.92, 0.95), [0.78, 0.65, 0.42], 0.18 * a), (value, i) => (i === 2 ? 0.72 * value : value)),
  retro: (c, a) => mix(adjust(c, 1.4, 1.1, 1.2), [1, 0.44, 0.75], light(c) * 0.15 * a),
  quente: (c, a) => plus(adjust(c, 1.1, 1.08, 1.05), [0.08, 0.03, -0.07], a),
  frio: (c, a) => plus(adjust(c, 0.95, 1.02, 1.08), [-0.05, 0, 0.1], a),
  vibrante: (c) => adjust(c, 1.6, 1.08, 1.25),
  suave_bloom: (c, a) => mix(adjust(c, 0.85, 1.05, 0.9), [1, 1, 1], 0.1 * a),
  preto_branco: (c) => adjust(grey(c), 1, 1, 1.1),
  alta_definicao: (c) => adjust(c, 1.15, 1.02, 1.3),
  golden_glow: (c, a) => plus(mix(adjust(c, 1.05, 1.08, 1.05), [0.98, 0.78, 0.42], 0.12 * a), [0.06, 0, 0], a),
  cyber_neon: (c, a) => plus(mix(adjust(c, 1.3, 0.85, 1.4), [0.42, 0, 0.85], 0.12 * a), [0, 0, 0.15], a),
  sunset_vibe: (c, a) => plus(adjust(c, 1.1, 1.05, 1.1), [0.12, 0.04, -0.1], a),
  vhs_retro: (c, a) => mix(adjust(c, 0.9, 0.9, 1.1), [0.1, 0.65, 0.5], 0.1 * a),
  noir: (c) => adjust(grey(c), 1, 0.85, 1.4),
  cinema: ([r, g, b]) => adjust([0.8 * r, 1.05 * g, 1.18 * b], 1.08, 0.97, 1.15),
};

/** What is laid over the picture where there is no WebGL: a colour and its opacity. */
const TINTS: Record<string, [Colour, number]> = {
  cinema_teal: [[0, 100, 120], 0.35],
  vintage: [[180, 130, 60], 0.3],
  retro: [[255, 80, 180], 0.25],
  quente: [[255, 120, 20], 0.3],
  frio: [[0, 120, 220], 0.3],
  vibrante: [[220, 0, 220], 0.2],
  cyber_neon: [[100, 0, 220], 0.3],
  noir: [[0, 0, 0], 0.5],
};

function withoutWebGL(id: string, c: Colour, a: number): Colour {
  if (id === 'preto_branco') return grey(c);
  const [tint, opacity] = TINTS[id] ?? [c, 0];
  return mix(
    c,
    each(tint, (value) => value / 255),
    opacity * 0.5 * a,
  );
}

/** Starts an engine as on a device without WebGL, or as on one that takes it away while the camera is open. */
async function startEngine(webgl: 'there' | 'lost' | 'missing', video: HTMLVideoElement) {
  const { getContext } = HTMLCanvasElement.prototype;
  const without = (canvas: HTMLCanvasElement, kind: string, rest: unknown[]) =>
    kind === 'webgl' ? null : Reflect.apply(getContext, canvas, [kind, ...rest]);
  if (webgl === 'missing')
    HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, kind: string, ...rest: unknown[]) {
      return without(this, kind, rest);
    } as typeof getContext;
  const engine = new VoraleLiveEffects.Engine(video);
  HTMLCanvasElement.prototype.getContext = getContext;
  if (webgl === 'lost') {
    engine.glCanvas.getContext('webgl')?.getExtension('WEBGL_lose_context')?.loseContext();
    await new Promise((resolve) => engine.glCanvas.addEventListener('webglcontextlost', resolve));
  }
  return engine;
}

/** What the effects colour otherwise than they should; a step of rounding aside. It runs in the page. */
export async function findWrongColours(webgl: 'there' | 'lost' | 'missing') {
  // All colours whose channels go in steps of 17. They stand in for the camera, whose own are never exact.
  const palette = Array.from({ length: 64 * 64 }, (_, i): Colour => [(i >> 8) / 15, ((i >> 4) & 15) / 15, (i & 15) / 15]);
  const source = Object.assign(document.createElement('canvas'), { width: 64, height: 64, videoWidth: 64, videoHeight: 64 });
  const pixels = new Uint8ClampedArray(palette.flatMap((c) => [...each(c, (value) => 255 * value), 255]));
  source.getContext('2d')?.putImageData(new ImageData(pixels, 64, 64), 0, 0);

  const engine = await startEngine(webgl, source as unknown as HTMLVideoElement);
  const context = engine.canvas.getContext('2d') as CanvasRenderingContext2D;
  const wrong: object[] = [];
  for (const [id, filter] of Object.entries(FILTERS))
    for (const a of [0.4, 1]) {
      engine.setEffect(id);
      engine.setIntensity(a);
      engine.renderFrame(0);
      const { data } = context.getImageData(0, 0, 64, 64);
      for (const [i, c] of palette.entries()) {
        const right = each(webgl === 'there' ? mix(c, filter(c, a), a) : withoutWebGL(id, c, a), (value) => 255 * value);
        const made = [...data.subarray(4 * i, 4 * i + 3)];
        if (made.every((value, n) => Math.abs(value - (right[n] as number)) <= 2)) continue;
        wrong.push({ id, a, c, made, right });
        break; // one example tells enough
      }
    }
  engine.destroy();
  return wrong;
}
