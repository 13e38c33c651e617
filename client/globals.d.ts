/** A view's frame, packed by the build. */
declare module '*.html' {
  const view: import('./shell/html').Markup;
  export default view;
}

/** The address of a script that runs on a thread of its own, built from the file before the question mark. */
declare module '*?worker' {
  const address: string;
  export default address;
}

/** Styles that travel with a feature's code: importing them is enough. */
declare module '*.css' {}

/** Whether this is a build of `npm run dev`. */
declare const DEV: boolean;

interface Window {
  /** What the page's head asked for before any script had arrived, by address. Each answer is used once. */
  asked?: Record<string, Promise<import('./shell/net/reply').Reply>>;
  /** Set by the first `shell/state`. */
  hasState?: true;
  /** What somebody is in the middle of, as the page's first `shell/busy` knows it. */
  busyWith?: typeof import('./shell/boot/reload-guard').reloadBlocker;
  /** The profile on screen, and what draws its posts, once that feature has run. */
  perfil?: { sub: string; data: { pinnedPost: import('./feed/records').Post | null } | null };
  loadProfilePosts?(reset: boolean): unknown;
  /** The map library, once `garantirBibliotecaMapa` has loaded it. */
  L?: typeof import('leaflet');
  /** Voice calls and voice rooms, once their module has run. */
  Voz?: Partial<import('./conversations/calls/voice.module').Voz>;
  /** The sounds of calls and panels, once their module has run. */
  Sons?: import('./conversations/sounds/sons.module').Sons;
  /** What the app for phones offers to its page. */
  VoraleNativeBridge?: { stopRingtone?(): void };
  /** A push says that somebody wrote; published by the conversations. */
  tratarDmChegouDoSw?(message: import('./shell/worker/messages').MensagemSw): unknown;
  /** Live effects for a camera, once it has fetched them with `import('publish/effects')`. */
  VoraleLiveEffects?: typeof import('./publish/effects').VoraleLiveEffects;
  /** Some browsers find faces by themselves. */
  FaceDetector?: new (options: {
    fastMode: boolean;
    maxDetectedFaces: number;
  }) => import('./publish/effects/tracker').FaceDetector;
  /** The browser's offer to install the app, until somebody takes it. */
  __pwaInstallPrompt?: import('./shell/install/offer').InstallOffer;
  /** Set by the phone app that shows this page inside itself. */
  __VORALE_NATIVE__?: boolean;
  /** Invites to install the app, a moment later. */
  pwaAvisoAgendar?(): void;
  /** Tells two people that they are a match; this and what follows come with the dating section's module. */
  mostrarVovovoMatch?: typeof import('./vovovo/match').mostrarVovovoMatch;
  /** Fills the dating card of the settings. */
  carregarFormVovovo?(): unknown;
  /** Draws effects over a camera's picture, where that feature has run. */
  VoraleLiveEffects?: {
    criar(
      video: HTMLVideoElement,
      place: HTMLElement,
    ): {
      engine: {
        canvas: HTMLCanvasElement;
        setMirror(on: boolean): void;
        capturarFoto(quality: number): Promise<Blob | null>;
        obterStreamProcessado(sound: MediaStream): MediaStream | null;
        destroy(): void;
      };
      ui: { destroy(): void } | null;
    };
  };
  vovovoApp?: { perfil: import('./vovovo/records').VovovoPerfil | null };
  trustedTypes?: {
    createPolicy<Rules extends Record<string, (text: string) => string>>(
      name: string,
      rules: Rules,
    ): Record<keyof Rules, (text: string) => unknown>;
    defaultPolicy: unknown;
  };
}
