const ESCUTA_CICLO_MS = 6000;

let scanTimer = 0;
let step: () => Promise<unknown> = async () => {};

/** What the scan does at each step. Told from above, because joining a channel starts the scan, and the scan joins channels. */
export function onScanStep(scan: typeof step) {
  step = scan;
}

/** Starts the scan anew, or for the first time. */
export function iniciarEscuta() {
  pararEscuta();
  scanTimer = window.setInterval(() => step().catch(() => {}), ESCUTA_CICLO_MS); // the next step tries again
}

export function pararEscuta() {
  window.clearInterval(scanTimer);
}
