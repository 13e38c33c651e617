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

/** Records that the shell's state holds for features, each of which adds its own type here by declaration merging. */
// biome-ignore lint/suspicious/noEmptyInterface: see above
// biome-ignore lint/correctness/noUnusedVariables: every file of the client sees it
interface FeatureRecords {}

// biome-ignore lint/correctness/noUnusedVariables: every file of the client sees it
interface Element {
  /** Says something to screen readers; not in every browser yet. */
  ariaNotify?(text: string): void;
}

/** The shell's and the platform's. What a feature publishes is declared where it is published. */
// biome-ignore lint/correctness/noUnusedVariables: every file of the client sees it
interface Window {
  /** What the page's head requested before any script had arrived, by address. Each reply is used once. */
  preloaded?: Record<string, Promise<import('./shell/net/reply').Reply>>;
  /** Set by the first `shell/state`. */
  hasState?: true;
  /** What somebody is in the middle of, as the page's first `shell/boot/reload-guard` knows it. */
  busyWith?: typeof import('./shell/boot/reload-guard').reloadBlocker;
  acceptLoss?: typeof import('./shell/boot/reload-guard').acceptLoss;
  /** The map library, once `garantirBibliotecaMapa` has loaded it. */
  L?: typeof import('leaflet');
  /** What the app for phones offers to its page. */
  VoraleNativeBridge?: { stopRingtone?(): void };
  /** The browser's offer to install the app, until somebody takes it. */
  __pwaInstallPrompt?: import('./shell/install/offer').InstallOffer;
  /** Set by the phone app that shows this page inside itself. */
  __VORALE_NATIVE__?: boolean;
  /** Invites to install the app, a moment later. */
  pwaAvisoAgendar?(): void;
  trustedTypes?: {
    createPolicy<Rules extends Record<string, (text: string) => string>>(
      name: string,
      rules: Rules,
    ): Record<keyof Rules, (text: string) => unknown>;
    defaultPolicy: unknown;
  };
}
