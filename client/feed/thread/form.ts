import { abrirMidiaPop, inserirNoCampo } from '../../publish';
import { showSignInHint } from '../../shell/account/guest';
import { keepDraft } from '../../shell/device/draft';
import { must } from '../../shell/dom/query';
import { element, html } from '../../shell/html';
import { post, showError } from '../../shell/request';
import { state } from '../../shell/state';
import { announce } from '../../shell/toast';
import { withBusyButton } from '../../shell/ui/busy-button';
import type { Comment } from '../records';

interface CommentForm {
  postId: number;
  /** The comment that is answered; none for one on the post itself. */
  parent?: Comment;
  placeholder: string;
  /** Called with the comment as the server has stored it. */
  onSent(comment: Comment): void;
}

export const draftName = (postId: number, parent?: Comment) => (parent ? `reply-${parent.id}` : `comment-${postId}`);

/** The form for a comment or a reply. What is written in it stays until it is sent. */
export function commentForm({ postId, parent, placeholder, onSent }: CommentForm) {
  const form = element<HTMLFormElement>(html`
    <form class="write">
      <textarea aria-label="${parent ? `Resposta a ${parent.author_name}` : 'Seu comentário'}" maxlength="2000" rows="1" placeholder="${placeholder}" ${!state.user && 'disabled'}></textarea>
      <button class="icon-btn" type="button" title="Emojis e figurinhas" aria-label="Emojis e figurinhas">😊</button>
      <button class="btn">Enviar</button>
    </form>`);
  const field = must<HTMLTextAreaElement>('textarea', form);
  const pickerButton = must('.icon-btn', form);
  const submit = must<HTMLButtonElement>('.btn', form);
  const draft = keepDraft(field, draftName(postId, parent));

  /** Resolves with the stored comment, or with nothing after a failure, which it shows. */
  async function send(content: { body: string; sticker?: string }, otherwise: string, key?: string) {
    const request = () => post<{ comment: Comment }>(`/api/posts/${postId}/comments`, { ...content, parentId: parent?.id }, { key });
    field.readOnly = true; // what somebody typed now would be dropped with the rest
    const reply = await withBusyButton(submit, request, (error) => showError(error, otherwise));
    field.readOnly = false;
    if (reply) announce('Comentário enviado.');
    return reply?.comment;
  }

  form.addEventListener('submit', async (event) => {
    event.preventDefault();
    if (!state.user) return showSignInHint();
    const typed = field.value;
    if (!typed.trim()) return field.focus();
    field.value = '';
    const comment = await send({ body: typed.trim() }, parent ? 'Não foi possível responder.' : 'Não foi possível comentar.', draft.key);
    if (!comment) {
      field.value = typed;
      return;
    }
    draft.drop();
    onSent(comment);
  });
  pickerButton.addEventListener('click', () => {
    if (!state.user) return showSignInHint();
    abrirMidiaPop(pickerButton, {
      onEmoji: (emoji) => inserirNoCampo(field, emoji),
      async onFigurinha(sticker) {
        const comment = await send({ body: '', sticker }, 'Não foi possível enviar a figurinha.');
        if (comment) onSent(comment);
      },
    });
  });
  return form;
}
