import { showSignInHint } from '../../shell/account/guest';
import { $ } from '../../shell/dom/query';
import { sendToggle } from '../../shell/net/toggle';
import { api, failureText, showError } from '../../shell/request';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { celebrate } from '../actions/cards';
import type { Comment, Post } from '../records';

interface Tap {
  comment: Comment;
  post: Post;
  button: HTMLButtonElement;
  /** Draws the conversation with what has changed. */
  redraw(): void;
}

/** What people do to a comment, by the name on its button. */
export const commentActs = new Map<string, (tap: Tap) => unknown>([
  ['like', like],
  ['adopt', adoptSticker],
  ['best', chooseBest],
  [
    'share',
    async ({ post, comment, button }) => {
      const { compartilharComentario } = await import('../share');
      await compartilharComentario({
        postId: post.id,
        commentId: comment.id,
        autor: comment.author_name,
        texto: comment.body,
        botao: button,
      });
    },
  ],
  [
    'sticker',
    async ({ post, comment }) => {
      const { compartilharFigurinha } = await import('../share/sheet');
      await compartilharFigurinha({ stickerKey: comment.sticker_key ?? '', postId: post.id, autor: comment.author_name });
    },
  ],
]);

type Liking = Pick<Comment, 'my_comment_reaction' | 'comment_likes'>;

async function like({ comment, button }: Tap) {
  if (!state.user) return showSignInHint();
  const { my_comment_reaction, comment_likes } = comment;
  const to: Liking = my_comment_reaction
    ? { my_comment_reaction: null, comment_likes: Math.max(0, comment_likes - 1) }
    : { my_comment_reaction: 'like', comment_likes: comment_likes + 1 };
  const draw = (liking: Liking) => {
    Object.assign(comment, liking);
    button.ariaPressed = String(liking.my_comment_reaction === 'like');
    ($('[data-count]', button) as HTMLElement).textContent = String(liking.comment_likes || '');
  };
  if (to.my_comment_reaction) celebrate(button);
  await sendToggle({
    path: `/api/comments/${comment.id}/react`,
    body: { kind: 'like' },
    from: { my_comment_reaction, comment_likes },
    to,
    draw,
    confirmed: ({ reaction }: { reaction: 'like' | null }) => ({ ...to, my_comment_reaction: reaction }),
  }).catch(showError);
}

/** Copies somebody else's sticker into one's own set. */
async function adoptSticker({ comment, button }: Tap) {
  if (!state.user) return showSignInHint();
  button.disabled = true;
  try {
    const reply = await api('/api/stickers/adopt-key', { method: 'POST', body: JSON.stringify({ key: comment.sticker_key }) });
    if (reply.ok) {
      button.textContent = 'Salva ✓';
      return avisoRapido(reply.ja_tinha ? 'Essa figurinha já está na sua coleção.' : 'Figurinha salva na sua coleção ✓');
    }
    if (reply.unauthorized) await showSignInHint();
    else avisoRapido(reply.error || 'Não foi possível salvar a figurinha.');
  } catch (error) {
    avisoRapido(failureText(error));
  }
  button.disabled = false;
}

/** Marks the answer that helped; the same one again takes the mark away. */
async function chooseBest({ comment, post, redraw }: Tap) {
  const commentId = post.best_comment_id === comment.id ? 0 : comment.id;
  const reply = await api<Pick<Post, 'best_comment_id'>>(`/api/posts/${post.id}/best`, {
    method: 'POST',
    body: JSON.stringify({ commentId }),
  });
  if (reply.unauthorized) return showSignInHint();
  post.best_comment_id = reply.best_comment_id;
  redraw();
  avisoRapido(commentId ? 'Melhor resposta marcada ✓' : 'Destaque removido.');
}
