import { inserirNoCampo } from '../../publish';
import { html, put } from '../../shell/html';

/** Calls `send` for the form's button and for Enter; Shift+Enter starts a new line. */
export function onSend(field: HTMLTextAreaElement, send: () => void) {
  field.form?.addEventListener('submit', (event) => {
    event.preventDefault();
    send();
    field.focus();
  });
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
    event.preventDefault();
    send();
  });
}

const CHAT_EMOJIS = '😀 😄 😁 😊 🙂 😉 😍 😘 😜 🤔 😅 😂 🤣 😢 😭 😎 🤝 👏 🙏 👍 👎 ❤️ 🔥 ✨ 🎉 💚 📍 ✅ ⏳ 👀 ☕ 🍕 🎵 📷 💬'.split(' ');

/** Fills a panel with emoji buttons that insert at the field's caret. */
export function chatMontarEmojis(panel: HTMLElement, field: HTMLTextAreaElement, emojis = CHAT_EMOJIS) {
  panel.classList.add('emoji-grid');
  put(panel, html`${emojis.map((emoji) => html`<button type="button" class="icon-btn">${emoji}</button>`)}`);
  panel.addEventListener('click', ({ target }) => {
    const emoji = (target as Element).closest('button')?.textContent;
    if (emoji) inserirNoCampo(field, emoji);
  });
}
