import { must } from '../../shell/dom/query';
import { element } from '../../shell/html';
import { showSheet } from '../../shell/sheet';
import view from './recorder.html';
import './recorder.css';

/** The recorder: first its camera, then the sheet of the clip that waits to be published. */
export const panel = element<HTMLDialogElement>(view);
export const el = <E extends HTMLElement = HTMLElement>(selector: string) => must<E>(selector, panel);
export const button = (name: string) => el<HTMLButtonElement>(`[name=${name}]`);

/** The clip of the feed that played when the recorder opened. */
let interrupted: HTMLVideoElement | undefined;

/** Opens the recorder, or shows another step of the open one. */
export function openPanel(step: 'camera' | 'sheet') {
  panel.dataset.step = step;
  if (panel.open) return;
  for (const video of document.querySelectorAll<HTMLVideoElement>('main video')) {
    if (video.paused) continue;
    video.pause();
    interrupted ??= video;
  }
  document.body.append(panel);
  showSheet(panel);
}

panel.addEventListener('close', () => {
  panel.remove();
  if (interrupted?.isConnected) interrupted.play().catch(() => {}); // the browser may want a tap first
  interrupted = undefined;
});

// The feed plays its clip again when somebody comes back to the tab.
document.addEventListener(
  'play',
  ({ target }) => {
    if (panel.open && target instanceof HTMLVideoElement && target.closest('main')) target.pause();
  },
  true,
);

interface Status {
  /** How much is done, in percent. Without it the bar shows work that cannot be measured. */
  pct?: number;
  failed?: boolean;
}

/** Says in the sheet how far things are. */
export function showStatus(text: string, { pct, failed = false }: Status = {}) {
  const bar = el<HTMLProgressElement>('progress');
  el('[role=status]').textContent = text;
  el('.send').dataset.failed = String(failed);
  if (pct === undefined) bar.removeAttribute('value');
  else bar.value = pct;
}
