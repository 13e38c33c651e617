import { abrirMidiaPop, inserirNoCampo } from '../../publish';
import { showSignInHint } from '../../shell/account/guest';
import { keepDraft } from '../../shell/device/draft';
import { $ } from '../../shell/dom/query';
import { element, html } from '../../shell/html';
import { api, showError } from '../../shell/request';
import { state } from '../../shell/state';
import type { Comment } from '../records';

interface Writing {
  postId: number;
  /** The comment that is answered; none for one on the post itself. */
  answers?: Comment;
  placeholder: string;
  /** Called with what the server has kept. */
  sent(comment: Comment): void;
}

export const draftName = (postId: number, answers?: Comment) => (answers ? `reply-${answers.id}` : `comment-${postId}`);

/** The form for a comment or an answer. What is written in it stays until it is sent. */
export function writingForm({ postId, answers, placeholder, sent }: Writing) {
  const form = element<HTMLFormElement>(html`
    <form class="write">
      <textarea aria-label="${answers ? `Resposta a ${answers.author_name}` : 'Seu comentário'}" maxlength="2000" rows="1" placeholder="${placeholder}" ${!state.user && 'disabled'}></textarea>
      <button class="icon-btn" type="button" title="Emojis e figurinhas" aria-label="Emojis e figurinhas">😊</button>
      <button class="btn">Enviar</button>
    </form>`);
  const field = $<HTMLTextAreaElement>('textarea', form) as HTMLTextAreaElement;
  const submit = $<HTMLButtonElement>('.btn', form) as HTMLButtonElement;
  const draft = keepDraft(field, draftName(postId, answers));

  /** Says whether the server has it. */
  async function send(content: { body: string; sticker?: string }, key?: string) {
    submit.disabled = field.readOnly = true; // what somebody typed now would be dropped with the rest
    submit.ariaBusy = 'true';
    try {
      const body = JSON.stringify({ ...content, parentId: answers?.id });
      const reply = await api<{ comment: Comment }>(`/api/posts/${postId}/comments`, { method: 'POST', body, key });
      if (reply.unauthorized) return void showSignInHint();
      sent(reply.comment);
      return true;
    } catch (error) {
      showError(error);
    } finally {
      submit.disabled = field.readOnly = false;
      submit.ariaBusy = null;
    }
  }

  form.addEventListener('submit', async (event) => {
    event.preventDefault();
    if (!state.user) return showSignInHint();
    const text = field.value;
    if (!text.trim()) return field.focus();
    field.value = '';
    if (await send({ body: text.trim() }, draft.key)) draft.drop();
    else field.value = text;
  });
  $('.icon-btn', form)?.addEventListener('click', ({ currentTarget }) => {
    if (!state.user) return showSignInHint();
    abrirMidiaPop(currentTarget as HTMLElement, {
      onEmoji: (emoji) => inserirNoCampo(field, emoji),
      onFigurinha: (sticker) => send({ body: '', sticker }),
    });
  });
  return form;
}
