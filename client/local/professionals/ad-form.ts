import { showSignInHint } from '../../shell/account/guest';
import { fillForm, keepFormDraft } from '../../shell/device/form-draft';
import { getPosition, positionWithin } from '../../shell/device/position';
import { must } from '../../shell/dom/query';
import { get, post, showError } from '../../shell/request';
import { showSheet } from '../../shell/sheet';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { withBusyButton } from '../../shell/ui/busy-button';
import { formValues } from '../../shell/ui/form';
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

  openButton.addEventListener('click', () => {
    if (!state.user) return showSignInHint();
    return withBusyButton(openButton, async () => {
      // The own ad may lie outside of what the list shows, and an empty form would overwrite it.
      const { pro } = await get<{ pro: Profissional | null }>('/api/servicos/pedidos?limit=1');
      if (pro && !draft.begun) fillForm(form, adValues(pro));
      must('h2', sheet).textContent = pro ? 'Editar meu anúncio' : 'Anunciar na Voralê';
      saveButton.textContent = pro ? 'Salvar alterações' : 'Publicar na Voralê';
      showSheet(sheet);
    });
  });
  must('#pro-btn-cancelar', sheet).addEventListener('click', () => sheet.close());
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    if (!state.user) return showSignInHint();
    return withBusyButton(
      saveButton,
      async () => {
        const position = await positionWithin(getPosition({ timeout: POSITION_TIMEOUT_MS }), POSITION_TIMEOUT_MS);
        await post('/api/profissionais', { ...readAd(), lat: position?.lat ?? null, lng: position?.lng ?? null }, { key: draft.key });
        avisoRapido('Publicação cadastrada na Voralê ✓');
        sheet.close();
        draft.drop();
        saved();
      },
      (error) => showError(error, 'Erro ao cadastrar. Tente novamente.', 4000),
    );
  });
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

function readAd() {
  const { 'pro-type': type, tags = '', ...ad } = formValues(form);
  return { ...ad, isCompany: type === '1', tags: splitTags(tags) };
}

const splitTags = (typed: string) =>
  typed
    .split(',')
    .map((tag) => tag.trim())
    .filter(Boolean);
