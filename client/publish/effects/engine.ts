import { _acessorio } from './accessories';
import { _beleza } from './beauty';
import { CATALOGO_EFEITOS, type EfeitoCatalogo, GL_FILTER_IDX } from './catalogue';
import { _corFallback2D, _glRender, criarContextoGL } from './colours';
import { _maquiagem } from './makeup';
import { drawParticles, newParticles, type Particle } from './particles';
import { FaceTracker } from './tracker';

export interface EffectOptions {
  initialEffect?: string;
}

const PARTICLE_INTERVAL_MS = 180;
const FACE_EFFECTS = ['beleza', 'maquiagem', 'acessorio'];

const createCanvas = (className = '') => Object.assign(document.createElement('canvas'), { className });
const contextOf = (canvas: HTMLCanvasElement) => canvas.getContext('2d') as CanvasRenderingContext2D;

/**
 * Draws a playing camera video with an effect, onto a surface that lies over the preview. Photos and recordings are
 * taken from that surface, so they show what the preview showed. Nothing leaves the device.
 */
export class VoraleLiveEngine {
  /** The visible result. */
  readonly canvas = createCanvas('vle-canvas-render');
  /** The WebGL target of the colour filters. */
  readonly glCanvas = createCanvas();
  /** Face effects and particles, cleared for each frame. */
  readonly overlay = createCanvas();
  /** The blurred skin patch of the beauty effects. */
  readonly skinCanvas = createCanvas();

  activeEffectId: string;
  intensity = 0.8;
  /** On for the front camera. */
  mirror = false;
  running = false;
  width = 720;
  height = 1280;
  particles: Particle[] = [];
  lastParticleTime = 0;
  readonly tracker = new FaceTracker();

  private glCtx = criarContextoGL(this.glCanvas);
  private readonly context = contextOf(this.canvas);
  private readonly layer = contextOf(this.overlay);
  private animId = 0;

  constructor(
    readonly video: HTMLVideoElement,
    { initialEffect = 'normal' }: EffectOptions = {},
  ) {
    this.activeEffectId = initialEffect;
    this.glCanvas.addEventListener('webglcontextlost', () => {
      this.glCtx = null;
    });
    video.addEventListener('resize', this._onResize); // also when its first picture arrives
    this._onResize();
  }

  /** Gives all surfaces the size of the video. */
  private readonly _onResize = () => {
    this.width = this.video.videoWidth || 720;
    this.height = this.video.videoHeight || 1280;
    const { width, height } = this;
    if (this.canvas.width === width && this.canvas.height === height) return;
    for (const surface of [this.canvas, this.glCanvas, this.overlay]) Object.assign(surface, { width, height });
    this.glCtx?.gl.viewport(0, 0, width, height);
  };

  start() {
    if (this.running) return;
    this.running = true;
    const frame = (ts: number) => {
      this.animId = requestAnimationFrame(frame);
      this.renderFrame(ts);
    };
    this.animId = requestAnimationFrame(frame);
  }

  stop() {
    this.running = false;
    cancelAnimationFrame(this.animId);
  }

  /** Releases everything but the camera stream and the canvas on the page, which are the caller's. */
  destroy() {
    this.stop();
    this.tracker.destroy();
    this.video.removeEventListener('resize', this._onResize);
    this.glCtx?.gl.getExtension('WEBGL_lose_context')?.loseContext();
  }

  setEffect(id: string) {
    this.activeEffectId = id || 'normal';
    const effect = CATALOGO_EFEITOS.find((one) => one.id === id);
    if (effect) this.intensity = effect.intensidade;
    this.tracker.ativo = !!effect && FACE_EFFECTS.includes(effect.tipo);
    if (this.tracker.ativo) this.tracker.prepararFallback();
    this.particles = [];
  }

  setIntensity(value: number | string) {
    this.intensity = Math.min(1, Math.max(0, Number(value) || 0));
  }

  setMirror(value: boolean) {
    this.mirror = !!value;
  }

  getActiveEffect(): EfeitoCatalogo {
    return CATALOGO_EFEITOS.find(({ id }) => id === this.activeEffectId) ?? CATALOGO_EFEITOS[0];
  }

  /** Draws one frame; `ts` is its time in milliseconds. */
  renderFrame(ts: number) {
    const { video, intensity } = this;
    if (video.paused || video.ended || !video.videoWidth) return; // what was drawn last stays
    const effect = this.getActiveEffect();
    const tipo = intensity > 0.01 ? effect.tipo : 'nenhum';
    if (tipo === 'gl_cor' && this.glCtx) {
      _glRender(this.glCtx, video, GL_FILTER_IDX[effect.id] ?? 0, intensity);
      return this._desenharBase(this.glCanvas);
    }
    this._desenharBase(video);
    if (tipo === 'gl_cor') _corFallback2D(this.context, effect.id, intensity);
    else if (tipo !== 'nenhum') this._desenharCamada(effect, ts);
  }

  private _desenharBase(picture: HTMLVideoElement | HTMLCanvasElement) {
    const { context, width, height } = this;
    if (this.mirror) context.setTransform(-1, 0, 0, 1, width, 0);
    context.drawImage(picture, 0, 0, width, height);
    context.resetTransform();
  }

  private _desenharCamada({ id, tipo }: EfeitoCatalogo, ts: number) {
    const { layer, intensity, video, mirror, width, height } = this;
    layer.clearRect(0, 0, width, height);
    void this.tracker.detectar(video);
    const face = this.tracker.get(width, height);
    if (mirror) face.cx = width - face.cx; // it was found in the video, which is not mirrored
    if (tipo === 'beleza') _beleza(layer, id, intensity, face, { video, mirror, patch: this.skinCanvas });
    else if (tipo === 'maquiagem') _maquiagem(layer, id, intensity, face);
    else if (tipo === 'acessorio') _acessorio(layer, id, intensity, face);
    else this._particulas(id, ts);
    this.context.drawImage(this.overlay, 0, 0);
  }

  private _particulas(id: string, ts: number) {
    if (ts - this.lastParticleTime > PARTICLE_INTERVAL_MS) {
      this.lastParticleTime = ts;
      this.particles.push(...newParticles(id, this.width, this.height));
    }
    this.particles = this.particles.filter(({ life }) => life > 0.05);
    drawParticles(this.layer, this.particles, this.intensity);
  }

  /** A photo of what the preview shows, also while the page is hidden and its frames stand still. */
  async capturarFoto(quality = 0.92): Promise<Blob | null> {
    this.renderFrame(performance.now());
    await new Promise((resolve) => setTimeout(resolve, 16));
    this.renderFrame(performance.now());
    return new Promise((resolve) => this.canvas.toBlob(resolve, 'image/jpeg', quality));
  }

  /** A stream of what the preview shows, with the audio tracks of `sound`. Null where a canvas cannot be captured. */
  obterStreamProcessado(sound: MediaStream | null = null): MediaStream | null {
    if (!this.canvas.captureStream) return null;
    const stream = this.canvas.captureStream(30);
    for (const track of sound?.getAudioTracks() ?? []) stream.addTrack(track);
    return stream;
  }
}
