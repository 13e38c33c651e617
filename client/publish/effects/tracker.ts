import { ownScript } from '../../shell/html';
import type { DetectionRequest } from './face-worker';
import workerUrl from './face-worker?worker';

/** A face's centre and size, as fractions of the frame. */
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
const JUMP_AFTER_MS = 700;
const DEFAULT_BOX: Box = { x: 0.5, y: 0.42, w: 0.42, h: 0.52 };

/** Tracks the face's position. Drawing never waits for a detection. */
export class FaceTracker {
  /** Somebody chose an effect that follows the face. */
  ativo = false;
  frameCount = 0;
  /** The last detected box, and the smoothed one at which effects are drawn. */
  face = { ...DEFAULT_BOX };
  smooth = { ...DEFAULT_BOX };
  ultimaDeteccao = Number.NEGATIVE_INFINITY;

  /** The browser's own detector, and how often in a row it found nothing. */
  detector: FaceDetector | null = null;
  nativoFalhas = 0;
  /** The cascade detector's worker, and whether it is idle. */
  pico: Worker | null = null;
  picoLivre = false;

  constructor() {
    try {
      if (window.FaceDetector) this.detector = new window.FaceDetector({ fastMode: true, maxDetectedFaces: 1 });
    } catch {
      // Some systems declare the class without implementing it; the cascade detector takes over.
    }
  }

  /** Loads the cascade detector, once, where the browser has none that works. */
  prepararFallback() {
    if (this.detector || this.pico) return;
    this.pico = new Worker(ownScript(workerUrl));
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
      // Transferring a VideoFrame is free. A bitmap copy costs more than all drawing, but some browsers have no VideoFrame.
      const frame = window.VideoFrame ? new VideoFrame(video) : await createImageBitmap(video);
      this.pico?.postMessage({ frame, height } satisfies DetectionRequest, [frame]);
    } catch {
      this.picoLivre = true; // the camera has no picture just now
    }
  }

  private _aoDetectar(face: Box) {
    const now = performance.now();
    this.face = face;
    // After a gap the box jumps, so that nothing slides across the picture.
    if (now - this.ultimaDeteccao > JUMP_AFTER_MS) this.smooth = { ...face };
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
