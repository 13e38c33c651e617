import { inserirNoCampo } from '../../../publish';
import { html, put } from '../../../shell/html';
import { part } from '../room/view';
import { enviarNaSala } from '.';

const CHAT_EMOJIS = '😀 😄 😁 😊 🙂 😉 😍 😘 😜 🤔 😅 😂 🤣 😢 😭 😎 🤝 👏 🙏 👍 👎 ❤️ 🔥 ✨ 🎉 💚 📍 ✅ ⏳ 👀 ☕ 🍕 🎵 📷 💬'.split(' ');

/** Wires the form under the messages. */
export function startWriting() {
  const form = part('grupo-chat-form');
  const field = part<HTMLTextAreaElement>('grupo-chat-input');
  const panel = part('grupo-emoji-panel');
  const opener = part('grupo-emoji-btn');

  form.addEventListener('submit', (event) => {
    event.preventDefault();
    enviarNaSala();
    field.focus();
  });
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
    event.preventDefault();
    enviarNaSala();
  });
  chatMontarEmojis(panel, field);
  opener.addEventListener('click', () => {
    panel.hidden = !panel.hidden;
    opener.ariaExpanded = String(!panel.hidden);
  });
}

/** Fills a panel with emoji that go into a field where its caret is. */
export function chatMontarEmojis(panel: HTMLElement, field: HTMLTextAreaElement) {
  put(panel, html`${CHAT_EMOJIS.map((emoji) => html`<button type="button" class="icon-btn">${emoji}</button>`)}`);
  panel.addEventListener('click', ({ target }) => {
    const emoji = (target as Element).closest('button')?.textContent;
    if (emoji) inserirNoCampo(field, emoji);
  });
}
