import { must } from '../../shell/dom/query';
import { fmtCount } from '../../shell/format';
import { html, put } from '../../shell/html';
import { state } from '../../shell/state';
import { face, gerarAvatar } from '../../shell/ui/avatar';
import { badgeIco, icon } from '../../shell/ui/icon';
import { tabs } from '../../shell/ui/tabs';
import { bindFollowButton } from '../follow';
import type { Profile } from '../records';
import { pintarMeuSelo } from './badge-line';
import { perfil, type Tab } from './state';
import { view } from './view';
import { pintarPerfilTrabalho } from './work-card';

const AVATAR_PX = 88;

const part = <E extends HTMLElement = HTMLElement>(id: string) => must<E>(`#${id}`, view);
const [name, handle, meta, bio] = [part('profile-name'), part('profile-handle'), part('profile-meta'), part('profile-bio')];

let onTab: (tab: Tab) => unknown = () => {};
const selectTab = tabs<Tab>(part('profile-tabs'), (tab) => onTab(tab));

/** Sets what happens when somebody picks a tab. */
export function onTabChosen(listener: typeof onTab) {
  onTab = listener;
}

const joinedOn = new Intl.DateTimeFormat('pt-BR', { month: 'long', year: 'numeric' });

/** Draws somebody above their posts, with the actions that the viewer has. */
export function drawHeader(data: Profile) {
  const { profile, counts, isMe, viewerFollows } = data;
  const isSocial = !data.trazi;
  document.title = `${profile.name} · Voralê`;
  view.classList.toggle('own', isMe);
  view.classList.remove('waiting', 'missing');
  drawFace(profile.name, isMe && perfil.pendingPicture !== undefined ? perfil.pendingPicture : profile.picture);
  aplicarCapa(isMe && perfil.pendingCover !== undefined ? perfil.pendingCover : profile.cover);
  name.textContent = profile.name;
  put(part('profile-badge'), html`${badgeIco(profile.badge)}`);
  handle.textContent = profile.username && `@${profile.username}`;
  meta.textContent = profile.created_at ? `Ingressou em ${joinedOn.format(profile.created_at)}` : '';
  drawSentence(profile.about.trim(), isMe);

  for (const key of ['posts', 'reposts', 'comments', 'followers', 'following'] as const)
    part(`pc-${key}`).textContent = fmtCount(counts[key] ?? 0);
  part('pc-saved').textContent = fmtCount(state.savedIds.size);
  part('tab-salvos').hidden = !isMe;
  if (!isMe && perfil.tab === 'saved') perfil.tab = 'posts';
  selectTab(perfil.tab);
  for (const block of [part('profile-tabs'), must('.around', view)]) block.hidden = !isSocial;

  part('btn-edit-profile').hidden = !isMe;
  part('btn-profile-visitors').hidden = !isMe || !isSocial;
  const [follow, message] = [part('btn-follow-profile'), part('btn-message-profile')];
  follow.hidden = message.hidden = isMe;
  part('btn-profile-options').hidden = isMe || !state.user || data.oficial === true;
  bindFollowButton(follow, { ...profile, viewerFollows });
  message.dataset.papoSub = profile.sub;
  pintarPerfilTrabalho(data);
  void pintarMeuSelo(data);
}

/** What stands there while nobody is shown: until somebody has loaded, after a failure, and for a guest without a profile. */
export function clearHeader(title: string, text = '') {
  view.classList.remove('own', 'waiting', 'missing');
  drawFace('', null);
  aplicarCapa(null);
  name.textContent = title;
  meta.textContent = text;
  for (const element of [handle, part('profile-badge')]) element.replaceChildren();
  for (const id of ['btn-edit-profile', 'btn-profile-visitors', 'btn-profile-options', 'btn-follow-profile', 'btn-message-profile'])
    part(id).hidden = true;
  for (const id of ['profile-bio', 'profile-tabs', 'perfil-selo', 'profile-trabalho']) part(id).hidden = true;
  must('.around', view).hidden = true;
}

/** Draws the round picture; a tap shows it whole. */
export function drawFace(personName: string, picture: string | null) {
  const avatar = part<HTMLButtonElement>('profile-avatar');
  put(avatar, personName ? face(personName, picture, AVATAR_PX) : icon('user'));
  avatar.dataset.fotos = picture || gerarAvatar(personName);
  avatar.disabled = !personName;
}

/** Draws the wide picture, or the pattern that stands for none. */
export function aplicarCapa(address: string | null) {
  const [cover, picture] = [part('profile-cover'), must('#profile-cover > .picture', view)];
  cover.classList.toggle('tem-capa', !!address);
  picture.hidden = !address;
  picture.dataset.fotos = address ?? '';
  put(picture, html`${address && html`<img src="${address}" alt="" width="600" height="150" sizes="(width < 48rem) 100vw, 640px">`}`);
}

function drawSentence(about: string, isMe: boolean) {
  bio.hidden = !about && !isMe;
  bio.classList.toggle('unwritten', !about);
  bio.textContent = about || 'Escreva sua frase de perfil — é ela que aparece embaixo do seu nome.';
}
