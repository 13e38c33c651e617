import { CATALOGO_EFEITOS, CATEGORIAS } from './catalogue';
import { type EffectOptions, VoraleLiveEngine } from './engine';
import { VoraleEffectsUI } from './gallery';

/**
 * Starts effects on a camera's video, with a gallery to choose them when a container is given. The caller puts
 * `engine.canvas` over the video, and when the camera closes destroys both and removes the canvas.
 */
function criar(video: HTMLVideoElement, container?: HTMLElement | null, options: EffectOptions = {}) {
  const engine = new VoraleLiveEngine(video, options);
  engine.start();
  return { engine, ui: container ? new VoraleEffectsUI(engine, container) : null };
}

export const VoraleLiveEffects = {
  Engine: VoraleLiveEngine,
  UI: VoraleEffectsUI,
  catalogo: CATALOGO_EFEITOS,
  categorias: CATEGORIAS,
  criar,
};

window.VoraleLiveEffects = VoraleLiveEffects;

declare global {
  interface Window {
    /** Live effects for a camera, once it has fetched them. */
    VoraleLiveEffects?: typeof VoraleLiveEffects;
  }
}
