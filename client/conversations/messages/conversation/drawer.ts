import { inserirNoCampo } from '../../../publish';
import { openLayer } from '../../../shell/dom/layers';
import { html, put } from '../../../shell/html';
import { prEscolherAnexo } from '../media/files';
import { field } from './field';
import { part } from './view';

const PA_EMOJIS =
  '😀 😄 😁 😊 🙂 😉 😍 😘 😜 🤔 😅 😂 🤣 😢 😭 😎 🤝 👏 🙏 👍 👎 ❤️ 🔥 ✨ 🎉 💚 📍 🚗 📦 ✅ ⏳ 👀 ☕ 🍕 🎵 📷 📄 🎤 👁 💬'.split(' ');

type Mode = 'emoji' | 'anexo';

const drawer = part('pr-drawer');
const openers: Record<Mode, HTMLElement> = { emoji: part('pr-emoji-btn'), anexo: part('pr-attach-btn') };
const contents: Record<Mode, HTMLElement> = { emoji: part('pr-emoji-grid'), anexo: part('pr-attach-list') };

let closed: (() => void) | undefined;

/** Opens the drawer under the field, or closes it where it shows this already. */
export function prToggleDrawer(mode: Mode = 'emoji') {
  if (!drawer.hidden && drawer.dataset.mode === mode) return prToggleDrawerOff();
  drawer.hidden = false;
  drawer.dataset.mode = mode;
  closed ??= openLayer(prToggleDrawerOff); // going back closes it
  mark();
}

export function prToggleDrawerOff() {
  if (drawer.hidden) return;
  drawer.hidden = true;
  closed?.();
  closed = undefined;
  mark();
}

function mark() {
  for (const mode of ['emoji', 'anexo'] as const) {
    const shown = drawer.dataset.mode === mode;
    contents[mode].hidden = !shown;
    openers[mode].ariaExpanded = String(shown && !drawer.hidden);
    const tab = drawer.querySelector(`[data-mode="${mode}"]`);
    if (tab) tab.ariaCurrent = shown ? 'true' : null;
  }
}

export function startDrawer() {
  put(contents.emoji, html`${PA_EMOJIS.map((emoji) => html`<button type="button" data-emoji="${emoji}">${emoji}</button>`)}`);
  for (const mode of ['emoji', 'anexo'] as const) openers[mode].addEventListener('click', () => prToggleDrawer(mode));
  part('pr-drawer-close').addEventListener('click', prToggleDrawerOff);
  drawer.addEventListener('click', ({ target }) => {
    const { emoji, mode, attach } = (target as Element).closest('button')?.dataset ?? {};
    if (emoji) inserirNoCampo(field, emoji);
    if (mode && mode !== drawer.dataset.mode) prToggleDrawer(mode as Mode);
    if (attach) {
      prToggleDrawerOff();
      prEscolherAnexo(attach as Parameters<typeof prEscolherAnexo>[0]);
    }
  });
  field.addEventListener('pointerdown', prToggleDrawerOff);
  document.addEventListener('keydown', ({ key }) => key === 'Escape' && prToggleDrawerOff());
  part('pr-camera-btn').addEventListener('click', () => prEscolherAnexo('camera'));
}
