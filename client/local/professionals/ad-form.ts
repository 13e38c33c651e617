import { showSignInHint } from '../../shell/account/guest';
import { keepFormDraft } from '../../shell/device/form-draft';
import { getPosition, positionWithin } from '../../shell/device/position';
import { must } from '../../shell/dom/query';
import { get, post, showError } from '../../shell/request';
import { showSheet } from '../../shell/sheet';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { withBusyButton } from '../../shell/ui/busy-button';
import { formValues } from '../../shell/ui/form';
import { onSubmit, sendChanges } from '../../shell/ui/submit';
import type { Profissional } from '../records';
import { view } from './view';

const POSITION_TIMEOUT_MS = 3000;

const sheet = must<HTMLDialogElement>('#pro-modal-cadastrar', view);
const form = must<HTMLFormElement>('#form-cadastrar-pro', sheet);
const saveButton = must<HTMLButtonElement>('#pro-btn-salvar', sheet);
const openButton = must<HTMLButtonElement>('#btn-anunciar-pro', view);

/** `saved` draws anew what shows the ad. */
export function initAdForm(saved: () => unknown) {
  const draft = keepFormDraft(form, 'profissional');
  let hasAd = false;

  openButton.addEventListener('click', () => {
    if (!state.user) return showSignInHint('publicar');
    return withBusyButton(openButton, async () => {
      // The own ad may lie outside of what the list shows.
      const { pro } = await get<{ pro: Profissional | null }>('/api/servicos/pedidos?limit=1');
      hasAd = !!pro;
      draft.show(pro ? adValues(pro) : undefined);
      must('h2', sheet).textContent = pro ? 'Editar meu anúncio' : 'Anunciar na Voralê';
      saveButton.textContent = pro ? 'Salvar alterações' : 'Publicar na Voralê';
      showSheet(sheet);
    });
  });
  must('#pro-btn-cancelar', sheet).addEventListener('click', () => sheet.close());
  const save = async () => {
    if (!state.user) return showSignInHint('publicar');
    const position = await positionWithin(getPosition({ timeout: POSITION_TIMEOUT_MS }), POSITION_TIMEOUT_MS);
    const place = { lat: position?.lat ?? null, lng: position?.lng ?? null };
    const send = (ad: object) => post('/api/profissionais', { ...ad, ...place }, { key: draft.key });
    await (hasAd ? sendChanges(form, readAd, send) : send(readAd(form)));
    avisoRapido('Publicação cadastrada na Voralê ✓');
    sheet.close();
    draft.drop();
    saved();
  };
  onSubmit(form, save, (error) => showError(error, 'Erro ao cadastrar. Tente novamente.', 4000));
}

const adValues = ({ isCompany, city, stateUf, servicesTags, ...ad }: Profissional) => ({
  'pro-type': isCompany ? '1' : '0',
  name: ad.name,
  category: ad.category || 'obras',
  title: ad.title,
  phoneWhatsapp: ad.phoneWhatsapp,
  city: [city, stateUf].filter(Boolean).join(' - '),
  neighborhood: ad.neighborhood,
  bio: ad.bio,
  tags: servicesTags.join(', '),
});

function readAd(form: HTMLFormElement) {
  const { 'pro-type': type, tags = '', ...ad } = formValues(form);
  return { ...ad, isCompany: type === '1', tags: splitTags(tags) };
}

const splitTags = (typed: string) =>
  typed
    .split(',')
    .map((tag) => tag.trim())
    .filter(Boolean);
