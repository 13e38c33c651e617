import { must } from '../../dom/query';
import { element, html, put } from '../../html';
import { onSession } from '../../session';
import { showSheet } from '../../sheet';
import { icon } from '../../ui/icon';
import { linkEntrar, rotaAtualParaRetorno } from '../return';
import { providerMark } from '../signin/providers';
import type { Invitation } from '.';
import '../../styles/invitation.css';

const DEFAULT_INVITATION: Invitation = {
  ico: '✨',
  titulo: 'Entre na Voralê em segundos',
  desc: 'Crie sua conta grátis com o Google em 1 clique para curtir, comentar, negociar e conversar no Devu Vave.',
};

/** What people wanted when they met the invitation, and what it says then. */
const MOTIVOS_CADASTRO = new Map<string, Invitation>([
  [
    'curtir',
    {
      ico: '❤️',
      titulo: 'Entre para curtir e reagir',
      desc: 'Crie sua conta grátis em 1 clique com o Google para curtir posts, vídeos e perfis da sua cidade.',
    },
  ],
  [
    'comentar',
    {
      ico: '💬',
      titulo: 'Participe da conversa na Zazur',
      desc: 'Entre na Voralê para comentar, responder pessoas e acompanhar as discussões da sua cidade.',
    },
  ],
  [
    'papo',
    {
      ico: '📲',
      titulo: 'Converse direto no Devu Vave',
      desc: 'Crie sua conta grátis para mandar mensagem, ligar por voz e receber respostas mesmo com o app fechado.',
    },
  ],
  [
    'vovovo',
    {
      ico: '💘',
      titulo: 'Encontros, amizade e namoro no Vovovo',
      desc: 'Entre em segundos para salvar suas fotos, escolher interesses e dar match com pessoas perto de você.',
    },
  ],
  [
    'publicar',
    {
      ico: '📣',
      titulo: 'Publique para a sua cidade',
      desc: 'Crie sua conta grátis para postar na Zazur, gravar Flashes, anunciar na Viviz od Evoz ou divulgar serviços.',
    },
  ],
  [
    'flash',
    {
      ico: '⚡',
      titulo: 'Aproveite o Rivir sem limites',
      desc: 'Entre com o Google em 1 clique para assistir todos os vídeos, curtir, comentar e seguir criadores.',
    },
  ],
  ['postar', { ...DEFAULT_INVITATION, desc: 'Crie sua conta grátis para compartilhar esta publicação com um comentário seu.' }],
  ['selo', { ...DEFAULT_INVITATION, desc: 'Crie sua conta grátis para pedir o selo de verificação.' }],
  ['impulsionar', { ...DEFAULT_INVITATION, desc: 'Crie sua conta grátis para mostrar o que é seu a mais gente da cidade.' }],
]);

const sheet = element<HTMLDialogElement>(html`
  <dialog class="sheet" id="guest-auth-modal" closedby="any" aria-labelledby="guest-auth-title" aria-describedby="guest-auth-text">
    <form class="invitation" method="dialog">
      <button class="icon-btn" aria-label="Fechar">${icon('x')}</button>
      <span class="sign" aria-hidden="true"></span>
      <h2 id="guest-auth-title"></h2>
      <p id="guest-auth-text"></p>
      <a class="btn quiet" id="guest-auth-google">${providerMark('google')}Continuar com o Google</a>
      <a class="btn" id="guest-auth-signup">Criar conta grátis (10 segundos)</a>
      <a class="btn quiet" id="guest-auth-signin">Já tenho conta · Entrar</a>
      <p class="meta">Entrando com o Google, seu @usuário é criado na hora e você muda quando quiser no perfil.</p>
      <button class="link">Continuar olhando por enquanto</button>
    </form>
  </dialog>`);
document.body.append(sheet);
onSession((user) => user && sheet.close());

const invitationFor = (motivo?: string | Invitation): Invitation =>
  typeof motivo === 'object'
    ? motivo
    : (MOTIVOS_CADASTRO.get(motivo ?? '') ?? { ...DEFAULT_INVITATION, desc: motivo?.trim() || DEFAULT_INVITATION.desc });

/** Asks a guest to join, and leads back here afterwards. */
export function showInvitation(motivo?: string | Invitation) {
  const { ico, titulo, desc } = invitationFor(motivo);
  put(must('.sign', sheet), html`${ico || DEFAULT_INVITATION.ico}`);
  put(must('#guest-auth-title', sheet), html`${titulo || DEFAULT_INVITATION.titulo}`);
  put(must('#guest-auth-text', sheet), html`${desc}`);
  const route = rotaAtualParaRetorno();
  const setLink = (name: string, url: string) => must(`#guest-auth-${name}`, sheet).setAttribute('href', url);
  setLink('google', linkEntrar(route, '/auth/google/start'));
  setLink('signup', linkEntrar(route, '/cadastro'));
  setLink('signin', linkEntrar(route));
  if (!sheet.open) showSheet(sheet);
}
