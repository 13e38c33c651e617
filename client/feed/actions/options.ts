import { isRequest } from '../../../common/posts';
import { announceHidden, mutePerson } from '../../shell/account/hidden';
import { asOneWish, del, post } from '../../shell/request';
import { navigateTo } from '../../shell/router';
import { abrirSheetAcoes } from '../../shell/sheet';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { cardsOf } from '../card/counts';
import { removeCard } from '../card/focus';
import { refreshPost } from '../card/refresh';
import { refillFeed } from '../list';
import type { Post } from '../records';

type Options = Parameters<typeof abrirSheetAcoes>[1];

function ownOptions(target: Post): Options {
  return [
    ...(isRequest(target.kind)
      ? [
          target.resolved_at
            ? { id: 'encerrar', rotulo: 'Reabrir pedido', desc: 'Volta a aparecer entre os pedidos abertos' }
            : { id: 'encerrar', rotulo: 'Marcar como resolvido', desc: 'Mostra "✓ Resolvido" para a cidade' },
        ]
      : []),
    target.pinned
      ? { id: 'fixar', rotulo: 'Desfixar do perfil', desc: 'Remove o post do topo do seu perfil' }
      : { id: 'fixar', rotulo: 'Fixar no perfil', desc: 'Coloca este post no topo do seu perfil' },
    { id: 'excluir', rotulo: 'Excluir post', desc: 'Some do feed e do seu perfil', perigo: true },
  ];
}

const othersOptions = (): Options => [
  ...(state.user?.painel?.permissoes.includes('remover')
    ? [{ id: 'remover', rotulo: 'Remover post', desc: 'Prioridade de moderação: sai do feed de todos', perigo: true }]
    : []),
  { id: 'denunciar', rotulo: 'Denunciar post', desc: 'A moderação recebe e analisa' },
  { id: 'silenciar', rotulo: 'Silenciar autor', desc: 'Os posts dessa pessoa somem do seu feed, e ela não fica sabendo' },
  { id: 'bloquear', rotulo: 'Bloquear autor', desc: 'Os posts dessa pessoa somem para você' },
];

const actions = new Map<string, (target: Post) => unknown>([
  ['encerrar', toggleResolved],
  ['fixar', togglePinned],
  ['excluir', deleteOwn],
  ['remover', removeAsStaff],
  ['denunciar', report],
  ['silenciar', ({ author_sub }) => mutePerson(author_sub)],
  ['bloquear', blockAuthor],
]);

/** Asks what to do with a post, and does it. A failure is thrown to the handler of the tap on `button`, which shows it. */
export async function openOptions(target: Post, button: HTMLElement) {
  const own = target.author_sub === state.user?.sub;
  const choice = await abrirSheetAcoes('Opções do post', own ? ownOptions(target) : othersOptions());
  await asOneWish(button, async () => actions.get(choice ?? '')?.(target));
}

const confirm = (question: string, rotulo: string, desc: string) =>
  abrirSheetAcoes(question, [{ id: 'confirmar', rotulo, desc, perigo: true }]);

async function toggleResolved({ id, resolved_at }: Post) {
  const reply = await post<Pick<Post, 'resolved_at'>>(`/api/posts/${id}/resolve`, { resolved: !resolved_at });
  await refreshPost(id);
  avisoRapido(reply.resolved_at ? 'Marcado como resolvido ✓' : 'Pedido reaberto.');
}

async function togglePinned(target: Post) {
  const { id, author_sub } = target;
  const { pinned } = await post<{ pinned: boolean }>(`/api/posts/${id}/pin`, { pinned: !target.pinned });
  for (const own of state.postsById.values()) if (own.author_sub === author_sub) own.pinned = pinned && own.id === id;
  const profile = window.perfil?.data;
  if (profile?.isMe) profile.pinnedPost = (pinned && state.postsById.get(id)) || null;
  avisoRapido(pinned ? 'Post fixado no seu perfil. 📌' : 'Post desfixado.');
  if (state.view === 'perfil') window.loadProfilePosts?.(true);
}

/** With thousands of comments and likes it takes seconds. */
function deletePost(id: number, body?: { motivo: string }) {
  avisoRapido('Excluindo…', 30_000);
  return del(`/api/posts/${id}`, { body });
}

async function deleteOwn({ id }: Post) {
  if (!(await confirm('Excluir este post?', 'Excluir definitivamente', 'Essa ação não volta atrás'))) return;
  await deletePost(id);
  await removeFromPage(id, 'Post excluído.');
}

async function removeAsStaff({ id, market, professional, event, blg_creator }: Post) {
  const announced = event ? ', com o evento e os ingressos' : (market || professional || blg_creator) && ', com o que anuncia';
  if (!(await confirm('Remover este post?', 'Remover da rede', `Some para todos${announced || ''}; o registro fica no painel`))) return;
  await deletePost(id, { motivo: 'removido pela moderação' });
  await removeFromPage(id, 'Post removido.');
}

export async function report({ id }: Pick<Post, 'id'>) {
  const reason = await abrirSheetAcoes('O que há de errado?', [
    { id: 'spam', rotulo: 'Spam ou repetição' },
    { id: 'ofensas', rotulo: 'Ofensas ou assédio' },
    { id: 'golpe', rotulo: 'Golpe ou fraude' },
    { id: 'outro', rotulo: 'Outro motivo' },
  ]);
  if (!reason) return;
  const { ok } = await post<{ ok?: boolean }>(`/api/posts/${id}/report`, { reason });
  avisoRapido(ok ? 'Denúncia enviada. Obrigado por cuidar da comunidade!' : 'Não foi possível denunciar.');
}

async function blockAuthor({ id, author_sub }: Post) {
  if (!(await confirm('Bloquear esta pessoa?', 'Bloquear autor', 'Você deixa de ver os posts dela'))) return;
  await post(`/api/users/${encodeURIComponent(author_sub)}/block`);
  announceHidden(author_sub);
  await removeFromPage(id, 'Pessoa bloqueada. Os posts dela não aparecem mais para você.');
}

async function removeFromPage(id: number, toast: string) {
  const onItsPage = state.view === 'post' && [...cardsOf(id)].some((card) => card.matches('.thread-card'));
  for (const card of cardsOf(id)) removeCard(card);
  state.postsById.delete(id);
  void refillFeed();
  if (onItsPage) await navigateTo('/');
  if (state.view === 'perfil') window.refreshProfile?.();
  avisoRapido(toast);
}
