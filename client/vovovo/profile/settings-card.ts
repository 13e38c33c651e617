import { showSignInHint } from '../../shell/account/guest';
import { citiesLoaded } from '../../shell/city';
import { accountKey } from '../../shell/device/draft';
import { deviceStorage } from '../../shell/device/storage';
import { changePicture } from '../../shell/dom/pictures';
import { $, must } from '../../shell/dom/query';
import { put } from '../../shell/html';
import { failureText, get, isUnauthorized, RequestFailure, showError, wasAnswered } from '../../shell/request';
import { navigateTo } from '../../shell/router';
import { state } from '../../shell/state';
import { gerarAvatar } from '../../shell/ui/avatar';
import { formValues, hideOnceEdited } from '../../shell/ui/form';
import { retryBlock } from '../../shell/ui/retry';
import { onSubmit, sendChanges } from '../../shell/ui/submit';
import { mudarAbaVovovo } from '../frame';
import type { VovovoPerfilReply } from '../records';
import { vovovoApp } from '../state';
import { keepEdits } from './edits';
import { basicValues, drawCities, readBasics, saveProfile } from './fields';
import { iniciarVerificacaoVovovo } from './selfie';
import markup from './settings-card.html';
import './settings-card.css';

/** What this account last chose on this device: "todos" or "oculto". The next one on the device must not take it for theirs. */
const visibilityKey = () => accountKey('vovovo_visibilidade');

const PROFILE = '/api/vovovo/profile';

const part = <E extends HTMLElement>(id: string) => must<E>(`#cfg-vovovo #${id}`);

let edits: ReturnType<typeof keepEdits> | undefined;

/** Fills the card of the settings page with the own profile, where that page has been opened. */
export async function carregarFormVovovo() {
  const card = $('#cfg-vovovo');
  if (card && !edits) {
    put(card, markup);
    initVovovoConfig();
    initVovovoConfigSelect();
  }
  if (card) showVisibility();
  if (!state.user) return;
  try {
    const [{ profile, photos }] = await Promise.all([get<VovovoPerfilReply>(PROFILE), citiesLoaded()]);
    Object.assign(vovovoApp, { perfil: profile, photos });
    if (edits) showCard(edits);
  } catch (error) {
    // Saving a form that was never filled would empty the profile.
    if (card && filledFor !== state.user.sub) showFailure(failureText(error));
  }
}

/** Whose profile the card holds. */
let filledFor: string | undefined;

function showFailure(text: string) {
  const form = part('vovovo-cfg-form');
  form.hidden = true;
  $('#cfg-vovovo .retry')?.remove();
  form.before(retryBlock(text, carregarFormVovovo));
}

function showCard({ read, show }: ReturnType<typeof keepEdits>) {
  $('#cfg-vovovo .retry')?.remove();
  part('vovovo-cfg-form').hidden = false;
  filledFor = state.user?.sub;
  const stored = basicValues(vovovoApp.perfil);
  drawCities(part<HTMLSelectElement>('vovovo-cfg-cidade'), 'Minha cidade atual', read().city ?? stored.city);
  show(stored);
  showKm();
  showVisibility();
  showPhoto(vovovoApp.photos[0]?.url);
}

function showPhoto(own?: string) {
  const { name, picture } = state.user ?? {};
  changePicture(part<HTMLImageElement>('vovovo-cfg-foto-preview'), own || picture || gerarAvatar(name));
}

function showKm() {
  part('vovovo-cfg-km-label').textContent = `${part<HTMLInputElement>('vovovo-cfg-km').value} km`;
}

function initVovovoConfig() {
  const form = part<HTMLFormElement>('vovovo-cfg-form');
  edits = keepEdits(form, 'vovovo.cartao');
  showPhoto(); // guests, too, see no broken picture
  part('vovovo-cfg-km').addEventListener('input', showKm);
  onSubmit(form, saveCard, showSavingFailure);
  part('vovovo-cfg-verificar').addEventListener('click', iniciarVerificacaoVovovo);
  part('vovovo-cfg-foto').addEventListener('click', () => {
    mudarAbaVovovo('perfil');
    void navigateTo('/vovovo');
  });
}

async function saveCard(form: HTMLFormElement) {
  if (!state.user) return showSignInHint();
  const status = part('vovovo-cfg-status');
  const sent = edits?.read() ?? {};
  vovovoApp.perfil = (await sendChanges(form, (form) => readBasics(formValues(form)), saveProfile)).profile;
  edits?.drop(sent);
  status.textContent = 'Perfil do Vovovo salvo com sucesso.';
  status.hidden = false;
}

function showSavingFailure(error: unknown, form: HTMLFormElement) {
  const status = part('vovovo-cfg-status');
  status.textContent = isUnauthorized(error) ? '' : 'Não foi possível salvar agora.';
  if (isUnauthorized(error)) return showSignInHint();
  const { campo } = (error instanceof RequestFailure && error.data) || {};
  const field = campo && form.elements.namedItem(String(campo));
  status.hidden = false;
  if (!(field instanceof HTMLInputElement)) return hideOnceEdited(status, form);
  hideOnceEdited(status, field);
  field.ariaInvalid = 'true';
  field.focus();
}

/** What the profile says, which other screens change, too; before it has an answer, the last choice made here. */
function readVisibility() {
  const enabled = vovovoApp.perfil?.enabled ?? deviceStorage.get(visibilityKey()) !== 'oculto';
  return enabled ? 'todos' : 'oculto';
}

function showVisibility() {
  const list = part<HTMLSelectElement>('settings-vovovo-filter');
  if (!list.disabled) list.value = readVisibility();
}

function initVovovoConfigSelect() {
  const list = part<HTMLSelectElement>('settings-vovovo-filter');
  list.addEventListener('change', async () => {
    const before = readVisibility();
    list.disabled = true;
    if (state.user) list.value = await saveVisibility(list.value, before);
    deviceStorage.set(visibilityKey(), list.value);
    list.disabled = false;
  });
}

/** Gives what holds afterwards: nobody may read that they are out while others still see them. */
async function saveVisibility(choice: string, before: string) {
  try {
    vovovoApp.perfil = (await saveProfile({ enabled: choice !== 'oculto' })).profile;
    return choice;
  } catch (error) {
    showError(error);
    if (wasAnswered(error)) return before;
    // Where only the answer was lost, the choice holds all the same.
    const stored = await get<VovovoPerfilReply>(PROFILE).catch(() => null);
    return stored ? (stored.profile?.enabled ? 'todos' : 'oculto') : before;
  }
}
