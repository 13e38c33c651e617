import { blockReload } from '../../shell/boot/reload-guard';
import { acceptDrops } from '../../shell/dom/drops';
import { must } from '../../shell/dom/query';
import { midiaUrl } from '../../shell/format';
import { html, put } from '../../shell/html';
import { latest } from '../../shell/net/latest';
import type { UploadResult } from '../../shell/records';
import { post, showError, upload } from '../../shell/request';
import { reopenView } from '../../shell/router';
import { loadSession } from '../../shell/session';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { avatar } from '../../shell/ui/avatar';
import { isInDoubt, onSubmit, sendChanges, setAsDrawn } from '../../shell/ui/submit';
import type { ProfileChanges, SavedProfile } from '../records';
import { aplicarCapa, drawFace, drawHeader } from '../screen/header';
import { perfil } from '../screen/state';
import { view } from '../screen/view';
import markup from './editor.html';
import './editor.css';

put(must('#profile-editor', view), markup);
const part = <E extends HTMLElement = HTMLElement>(id: string) => must<E>(`#${id}`, view);
const form = part<HTMLFormElement>('profile-form-card');
const nameField = part<HTMLInputElement>('profile-name-input');
const handleField = part<HTMLInputElement>('profile-username-input');
const aboutField = part<HTMLTextAreaElement>('profile-about-input');
const openButton = part('btn-edit-profile');

const MAX_ABOUT = 160;

/** One of the two pictures, and what is said about it. */
interface Place {
  target: 'avatar' | 'cover';
  pending: 'pendingPicture' | 'pendingCover';
  button: HTMLElement;
  maxMegabytes: number;
  label: string;
  done: string;
  failure: string;
  preview(address: string | null): void;
  /** What is being sent is no longer wanted once something else is chosen, or the form closes. */
  nextUpload: ReturnType<typeof latest>;
}

const photo: Place = {
  target: 'avatar',
  pending: 'pendingPicture',
  button: part('profile-photo'),
  maxMegabytes: 5,
  label: '🖼️ Trocar foto',
  done: '✅ Foto anexada',
  failure: 'Falha no upload.',
  preview: (address) => drawFace(nameField.value.trim() || '?', address),
  nextUpload: latest(),
};
const cover: Place = {
  target: 'cover',
  pending: 'pendingCover',
  button: part('profile-cover-btn'),
  maxMegabytes: 8,
  label: '🌄 Trocar capa',
  done: '✅ Capa anexada',
  failure: 'Falha no upload da capa.',
  preview: aplicarCapa,
  nextUpload: latest(),
};

/** The uploads under way; each resolves with false if it failed. */
const uploads = new Set<Promise<boolean>>();
let allowReload = () => {};
/** The profile as it was read before a change that got no answer and was given up. */
let outdated: typeof perfil.data = null;

onSubmit(form, saveProfile, (error) => showError(error, 'Erro ao salvar o perfil. Verifique sua conexão e tente novamente.', 4000));
part('profile-cancel').addEventListener('click', closeEditor);
connectPicture(photo, part('profile-photo-file'), part('profile-photo-remove'));
connectPicture(cover, part('profile-cover-file'), part('profile-cover-remove'));
form.addEventListener('paste', ({ clipboardData }) => {
  const [file] = clipboardData?.files ?? [];
  if (file) choosePicture(photo, file);
});
acceptDrops(part('profile-avatar'), (file) => form.hidden || choosePicture(photo, file));
acceptDrops(part('profile-cover'), (file) => form.hidden || choosePicture(cover, file));

/** Opens the form on one's own profile, or closes it. */
export function toggleEditor() {
  if (!form.hidden) return closeEditor();
  const { name = '', username = '', about = '' } = perfil.data?.profile ?? {};
  nameField.defaultValue = perfil.data?.emAnalise?.name ?? name; // a typo in it can be taken back
  handleField.defaultValue = username;
  aboutField.defaultValue = about;
  part('profile-face-hint').hidden = !perfil.data?.trazi;
  drawWaitingFace();
  form.reset();
  if (perfil.data !== outdated) setAsDrawn(form); // it has been read again: no field of it is in doubt
  dropPictures();
  form.hidden = false;
  openButton.ariaExpanded = 'true';
  nameField.focus();
}

function drawWaitingFace() {
  const { name, picture } = perfil.data?.emAnalise ?? {};
  const line = part('profile-face-waiting');
  line.hidden = !name;
  put(line, html`${avatar(name, picture)}<span>A central está conferindo: <b><bdi>${name}</bdi></b></span>`);
}

function hideForm() {
  form.hidden = true;
  openButton.ariaExpanded = 'false';
  dropPictures();
}

/** What was not saved is dropped, also from the header. */
function closeEditor() {
  hideForm();
  if (perfil.data) drawHeader(perfil.data);
  if (isInDoubt(form)) {
    outdated = perfil.data;
    void reopenView(); // it may have been saved
  }
  openButton.focus({ preventScroll: true });
  scrollTo(0, 0); // all of the header, also what the top bar would cover
}

function dropPictures() {
  allowReload();
  for (const place of [photo, cover]) {
    place.nextUpload();
    perfil[place.pending] = undefined;
    place.button.textContent = place.label;
  }
}

function connectPicture(place: Place, picker: HTMLInputElement, removeButton: HTMLElement) {
  place.button.addEventListener('click', () => picker.click());
  picker.addEventListener('change', () => {
    choosePicture(place, picker.files?.[0]);
    picker.value = ''; // the same file can be chosen again
  });
  removeButton.addEventListener('click', () => setPicture(place, null));
}

/** Shows a picture, or none, in its place until the form is saved. */
function setPicture(place: Place, address: string | null) {
  place.nextUpload();
  allowReload();
  allowReload = blockReload('writing');
  perfil[place.pending] = address;
  place.button.textContent = address ? place.done : place.label;
  if (perfil.data?.isMe) place.preview(address); // an upload may end over somebody else's profile
}

function choosePicture(place: Place, file: File | undefined) {
  if (!file) return;
  const { maxMegabytes } = place;
  if (file.size > maxMegabytes * 1024 * 1024) return avisoRapido(`Imagem muito grande (máx. ${maxMegabytes} MB).`);
  const sending = sendPicture(place, file).finally(() => uploads.delete(sending));
  uploads.add(sending);
}

async function sendPicture(place: Place, file: File) {
  const signal = place.nextUpload();
  const body = new FormData();
  body.set('image', file);
  body.set('target', place.target);
  place.button.textContent = '⏳ Enviando…';
  try {
    const { key, url } = await upload<UploadResult>('/api/upload', body, { signal });
    setPicture(place, midiaUrl(key, url));
  } catch (error) {
    if (signal.aborted) return true;
    place.button.textContent = perfil[place.pending] ? place.done : place.label;
    showError(error, place.failure);
    return false;
  }
  return true;
}

function typedProfile({ elements }: HTMLFormElement): ProfileChanges {
  const typed = (field: HTMLElement) => (elements.namedItem(field.id) as HTMLInputElement).value.trim();
  const username = typed(handleField).replace(/^@/, '').toLowerCase();
  return { name: typed(nameField), username: username || undefined, about: typed(aboutField).slice(0, MAX_ABOUT) };
}

async function saveProfile() {
  const { name = '', username } = typedProfile(form);
  if (name.length < 2) return avisoRapido('O nome precisa de pelo menos 2 letras.');
  if (username && !/^[a-z0-9_]{3,30}$/.test(username)) {
    return avisoRapido('O nome de usuário deve conter de 3 a 30 caracteres (apenas letras, números e _).', 4000);
  }
  if ((await Promise.all(uploads)).includes(false)) return; // its toast said so
  const { pendingPicture: picture, pendingCover: cover } = perfil;
  // JSON leaves out what is undefined.
  const save = (changes: ProfileChanges) => post<SavedProfile>('/api/profile', { ...changes, picture, cover });
  const { profile, emAnalise } = await sendChanges(form, typedProfile, save);
  if (emAnalise) avisoRapido('A central confere o nome e a foto novos. Até lá valem os de agora.', 4000);
  if (state.view !== 'perfil' || !perfil.data?.isMe) {
    hideForm();
    await loadSession();
    return; // whoever has gone on meanwhile is not brought back
  }
  Object.assign(perfil.data.profile, profile);
  closeEditor();
  // An address with the former handle would lead to nobody.
  if (perfil.sub.startsWith('@')) history.replaceState(history.state, '', '/perfil');
  await loadSession();
  await reopenView();
}
