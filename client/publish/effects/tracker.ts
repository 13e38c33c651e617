import { ownScript } from '../../shell/html';
import type { Picture } from './find-face';
import address from './find-face?worker';

/** A face: its middle and its size, as parts of the picture. */
export interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** A face and its parts, in pixels of the surface that is drawn on. */
export interface FaceGeometry {
  cx: number;
  cy: number;
  w: number;
  h: number;
  r: number;
  eyeY: number;
  /** How far each eye is from the middle. */
  eyeDx: number;
  mouthY: number;
}

/** The face detector that some browsers have. */
export interface FaceDetector {
  detect(video: HTMLVideoElement): Promise<{ boundingBox: { x: number; y: number; width: number; height: number } }[]>;
}

const DETECT_EVERY = 4;
const MIDDLE: Box = { x: 0.5, y: 0.42, w: 0.42, h: 0.52 };

/** Knows where the face is. The picture never waits for it. */
export class FaceTracker {
  /** Somebody chose an effect that follows the face. */
  ativo = false;
  frameCount = 0;
  /** Where the face was found last, and where effects are drawn: they glide there. */
  face = { ...MIDDLE };
  smooth = { ...MIDDLE };
  ultimaDeteccao = Number.NEGATIVE_INFINITY;

  /** The browser's own detector, and how often in a row it found nothing. */
  detector: FaceDetector | null = null;
  nativoFalhas = 0;
  /** Ours, on a thread of its own, and whether it waits for a picture. */
  pico: Worker | null = null;
  picoLivre = false;

  constructor() {
    try {
      if (window.FaceDetector) this.detector = new window.FaceDetector({ fastMode: true, maxDetectedFaces: 1 });
    } catch {
      // Some systems have the name and nothing behind it: ours finds the face.
    }
  }

  /** Fetches our detector, once, where the browser has none that works. */
  prepararFallback() {
    if (this.detector || this.pico) return;
    this.pico = new Worker(ownScript(address));
    this.pico.onmessage = ({ data }: MessageEvent<Box | null>) => {
      this.picoLivre = true;
      if (data) this._aoDetectar(data);
    };
  }

  /** One step for each drawn frame; every fourth one looks for the face. */
  async detectar(video: HTMLVideoElement) {
    if (!this.ativo) return;
    this.frameCount++;
    if (this.frameCount % DETECT_EVERY === 0) {
      if (this.detector) await this._detectarNativo(video, this.detector);
      else if (this.picoLivre) void this._detectarPico(video);
    }
    for (const side of ['x', 'y', 'w', 'h'] as const) this.smooth[side] += (this.face[side] - this.smooth[side]) * 0.12;
  }

  private async _detectarNativo(video: HTMLVideoElement, detector: FaceDetector) {
    const { videoWidth, videoHeight } = video;
    const found = await detector.detect(video).catch(() => null);
    const box = found?.[0]?.boundingBox;
    if (box) {
      this.nativoFalhas = 0;
      const { x, y, width, height } = box;
      this._aoDetectar({
        x: (x + width / 2) / videoWidth,
        y: (y + height / 2) / videoHeight,
        w: width / videoWidth,
        h: height / videoHeight,
      });
    } else if (++this.nativoFalhas >= (found ? 8 : 4)) {
      this.detector = null;
      if (this.ativo) this.prepararFallback();
    }
  }

  private async _detectarPico(video: HTMLVideoElement) {
    this.picoLivre = false;
    try {
      const height = Math.max(1, Math.round((video.videoHeight / video.videoWidth) * 240));
      // Handing over a frame costs the page nothing. A copy takes longer than all drawing, but some browsers know no frames.
      const frame = window.VideoFrame ? new VideoFrame(video) : await createImageBitmap(video);
      this.pico?.postMessage({ frame, height } satisfies Picture, [frame]);
    } catch {
      this.picoLivre = true; // the camera has no picture just now
    }
  }

  private _aoDetectar(face: Box) {
    const now = performance.now();
    this.face = face;
    // A face that was away for a moment is met where it is: nothing slides across the picture.
    if (now - this.ultimaDeteccao > 700) this.smooth = { ...face };
    this.ultimaDeteccao = now;
  }

  get(width: number, height: number): FaceGeometry {
    const { x, y } = this.smooth;
    const w = this.smooth.w * width;
    const h = this.smooth.h * height;
    const cy = y * height;
    return { cx: x * width, cy, w, h, r: Math.min(w, h) / 2, eyeY: cy - 0.07 * h, eyeDx: 0.19 * w, mouthY: cy + 0.235 * h };
  }

  destroy() {
    this.ativo = false;
    this.pico?.terminate();
  }
}

declare global {
  interface Window {
    /** Some browsers find faces by themselves. */
    FaceDetector?: new (options: {
      fastMode: boolean;
      maxDetectedFaces: number;
    }) => FaceDetector;
  }
}
