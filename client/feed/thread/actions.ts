import { showSignInHint } from '../../shell/account/guest';
import { must } from '../../shell/dom/query';
import { post, RequestFailure, showError } from '../../shell/request';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { withBusyButton } from '../../shell/ui/busy-button';
import { toggleLike } from '../actions/like';
import type { Comment, Post } from '../records';

interface Tap {
  comment: Comment;
  post: Pick<Post, 'id' | 'best_comment_id'>;
  button: HTMLButtonElement;
  /** Draws the comments with what has changed. */
  redraw(): void;
}

/** What people do to a comment, by its button's `data-on-comment`. */
export const commentActions = new Map<string, (tap: Tap) => unknown>([
  ['like', like],
  ['adopt', adoptSticker],
  ['best', chooseBest],
  ['share', shareComment],
  ['sticker', shareSticker],
]);

function like({ comment, button }: Tap) {
  const item = button.closest('[data-comment-id]') ?? button;
  return toggleLike({
    button,
    path: `/api/comments/${comment.id}/react`,
    body: { kind: 'like' },
    from: { liked: comment.my_comment_reaction === 'like', count: comment.comment_likes },
    draw({ liked, count }) {
      Object.assign(comment, { my_comment_reaction: liked ? 'like' : null, comment_likes: count });
      const shown = must('[data-on-comment="like"]', item); // the comment may have been drawn again since the tap
      shown.ariaPressed = String(liked);
      must('[data-count]', shown).textContent = String(count || '');
    },
  }).catch((error) => error instanceof RequestFailure && showError(error)); // without a connection the rollback says enough
}

/** Copies somebody else's sticker into one's own set. */
async function adoptSticker({ comment, button }: Tap) {
  if (!state.user) return showSignInHint();
  const reply = await withBusyButton(
    button,
    () => post<{ ja_tinha?: boolean }>('/api/stickers/adopt-key', { key: comment.sticker_key }),
    (error) => showError(error, 'Não foi possível adicionar.'),
  );
  if (!reply) return;
  Object.assign(button, { textContent: 'Salva ✓', disabled: true });
  avisoRapido(reply.ja_tinha ? 'Essa figurinha já está na sua coleção.' : 'Figurinha salva na sua coleção ✓');
}

/** Marks the answer that helped; the same one again removes the mark. */
async function chooseBest({ comment, post: request, redraw }: Tap) {
  const commentId = request.best_comment_id === comment.id ? 0 : comment.id;
  try {
    const reply = await post<Pick<Post, 'best_comment_id'>>(`/api/posts/${request.id}/best`, { commentId });
    request.best_comment_id = reply.best_comment_id;
    redraw();
    avisoRapido(commentId ? 'Melhor resposta marcada ✓' : 'Destaque removido.');
  } catch (error) {
    showError(error, 'Não foi possível marcar a resposta.');
  }
}

async function shareComment({ post: { id: postId }, comment, button }: Tap) {
  const { compartilharComentario } = await import('../share');
  await compartilharComentario({ postId, commentId: comment.id, autor: comment.author_name, texto: comment.body, botao: button });
}

async function shareSticker({ post: { id: postId }, comment }: Tap) {
  const { compartilharFigurinha } = await import('../share/sheet');
  await compartilharFigurinha({ stickerKey: comment.sticker_key ?? '', postId, autor: comment.author_name });
}
