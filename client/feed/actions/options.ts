import { showSignInHint } from '../../shell/account/guest';
import { api } from '../../shell/request';
import { navigateTo } from '../../shell/router';
import { abrirSheetAcoes } from '../../shell/sheet';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { MURAL } from '../card/kinds';
import { refreshPost } from '../card/refresh';
import type { Post } from '../records';
import { cardsOf } from './cards';

type Options = Parameters<typeof abrirSheetAcoes>[1];

const isPinned = ({ id }: Post) => window.perfil?.data?.pinnedPost?.id === id;

function ownOptions(post: Post): Options {
  const pinned = isPinned(post);
  return [
    ...(Object.hasOwn(MURAL, post.kind)
      ? [
          post.resolved_at
            ? { id: 'encerrar', rotulo: 'Reabrir pedido', desc: 'Volta a aparecer entre os pedidos abertos' }
            : { id: 'encerrar', rotulo: 'Marcar como resolvido', desc: 'Mostra "✓ Resolvido" para a cidade' },
        ]
      : []),
    pinned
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
  { id: 'bloquear', rotulo: 'Bloquear autor', desc: 'Os posts dessa pessoa somem para você' },
];

const acts = new Map<string, (post: Post) => unknown>([
  ['encerrar', resolve],
  ['fixar', pin],
  ['excluir', (post) => remove(post, 'Excluir este post?', 'Excluir definitivamente', 'Essa ação não volta atrás', 'Post excluído.')],
  [
    'remover',
    (post) =>
      remove(post, 'Remover este post?', 'Remover da rede', 'Some para todos; o registro fica no painel', 'Post removido.', {
        motivo: 'removido pela moderação',
      }),
  ],
  ['denunciar', report],
  ['bloquear', block],
]);

/** Asks what to do with a post, and does it. */
export async function openOptions(post: Post) {
  const own = post.author_sub === state.user?.sub;
  const choice = await abrirSheetAcoes('Opções do post', own ? ownOptions(post) : othersOptions());
  await acts.get(choice ?? '')?.(post);
}

/** Sends what was chosen. Without a reply there is nothing more to do: the guest is asked to join. */
async function send<Reply>(path: string, method: 'POST' | 'DELETE', body?: object, key?: string) {
  const reply = await api<Reply>(path, { method, body: body && JSON.stringify(body), key });
  if (!reply.unauthorized) return reply;
  await showSignInHint();
}

async function resolve({ id, resolved_at }: Post) {
  const reply = await send<Pick<Post, 'resolved_at'>>(`/api/posts/${id}/resolve`, 'POST', { resolved: !resolved_at });
  if (!reply) return;
  await refreshPost(id);
  avisoRapido(reply.resolved_at ? 'Marcado como resolvido ✓' : 'Pedido reaberto.');
}

async function pin({ id, author_sub }: Post) {
  const reply = await send<{ pinned: boolean }>(`/api/posts/${id}/pin`, 'POST', undefined, crypto.randomUUID());
  if (!reply) return;
  const { perfil } = window;
  if (perfil?.data) perfil.data.pinnedPost = (reply.pinned && state.postsById.get(id)) || null;
  avisoRapido(reply.pinned ? 'Post fixado no seu perfil. 📌' : 'Post desfixado.');
  if (perfil?.sub === author_sub) window.loadProfilePosts?.(true);
}

/** Takes a post off the network, once it is sure that this is meant. */
async function remove({ id }: Post, question: string, rotulo: string, desc: string, done: string, body?: object) {
  if (!(await abrirSheetAcoes(question, [{ id: 'confirmar', rotulo, desc, perigo: true }]))) return;
  if (!(await send(`/api/posts/${id}`, 'DELETE', body))) return;
  await takeAway(id);
  avisoRapido(done);
}

async function takeAway(id: number) {
  for (const card of cardsOf(id)) card.remove();
  state.postsById.delete(id);
  if (state.view === 'post') await navigateTo('/'); // nothing is left on its page
}

async function report({ id }: Post) {
  const reason = await abrirSheetAcoes('O que há de errado?', [
    { id: 'spam', rotulo: 'Spam ou repetição' },
    { id: 'ofensas', rotulo: 'Ofensas ou assédio' },
    { id: 'golpe', rotulo: 'Golpe ou fraude' },
    { id: 'outro', rotulo: 'Outro motivo' },
  ]);
  if (reason && (await send(`/api/posts/${id}/report`, 'POST', { reason })))
    avisoRapido('Denúncia enviada. Obrigado por cuidar da comunidade!');
}

async function block({ id, author_sub }: Post) {
  const sure = await abrirSheetAcoes('Bloquear esta pessoa?', [
    { id: 'confirmar', rotulo: 'Bloquear autor', desc: 'Você deixa de ver os posts dela', perigo: true },
  ]);
  if (!sure || !(await send(`/api/users/${encodeURIComponent(author_sub)}/block`, 'POST'))) return;
  await takeAway(id);
  avisoRapido('Pessoa bloqueada. Os posts dela não aparecem mais para você.');
}
