import { parseReais } from '../../../common/money';
import { showSignInHint } from '../../shell/account/guest';
import { fillCitySelect, onCity } from '../../shell/city';
import { accountKey } from '../../shell/device/draft';
import { fillForm, keepFormDraft } from '../../shell/device/form-draft';
import { deviceStorage } from '../../shell/device/storage';
import { choose } from '../../shell/dom/choose';
import { must } from '../../shell/dom/query';
import { post, showError } from '../../shell/request';
import { showSheet } from '../../shell/sheet';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { formValues } from '../../shell/ui/form';
import { onSubmit } from '../../shell/ui/submit';
import type { NewListingReply } from '../records';
import { offerPlan } from './choices';
import { attachedPhotos, initPhotos, missingPhotos, setPhotos } from './photos';
import { form, sheet } from './view';

const LONG_TOAST_MS = 5000;

const cities = must<HTMLSelectElement>('#feira-city', form);
/** The keys of the attached photos, which the draft keeps like a text. */
const photoKeys = must<HTMLInputElement>('[name=imageKeys]', form);

const draft = keepFormDraft(form, 'anuncio', () => {
  // Drafts of an earlier version have their photos beside the values.
  photoKeys.value ||= deviceStorage.getJson<{ photos?: string[] }>(accountKey('anuncio'))?.photos?.join(' ') ?? '';
  setPhotos(photoKeys.value.split(' ').filter(Boolean));
  offerPlan(); // the paid plan may be in the draft only because no free one was left then
});

/** `published` draws the market anew. */
export function initComposer(published: () => unknown) {
  initPhotos(isMember, () => {
    photoKeys.value = attachedPhotos().join(' ');
    draft.save();
  });
  must('#feira-cancel', sheet).addEventListener('click', () => sheet.close());
  onSubmit(form, () => publish(published), showPublishError);
  onCity(fillCities);
  fillCities();
}

const isMember = () => {
  if (!state.user) void showSignInHint('publicar');
  return !!state.user;
};

export function openListingForm() {
  if (!isMember() || sheet.open) return;
  fillCities();
  showSheet(sheet);
}

/** Where it will be for sale: the chosen city, until somebody has begun a listing. */
function fillCities() {
  fillCitySelect(cities);
  if (!draft.begun) choose(cities, state.city);
}

async function publish(published: () => unknown) {
  if (!isMember()) return;
  const { price = '', 'feira-plan': plan = 'free', ...texts } = formValues(form);
  const photos = attachedPhotos();
  const reais = parseReais(price);
  if ((texts.title ?? '').length < 3) return avisoRapido('Dê um título ao anúncio (mín. 3 letras).');
  if (Number.isNaN(reais)) return avisoRapido('Preço inválido.');
  if (missingPhotos().length) return avisoRapido('Uma foto não foi enviada. Tente de novo ou deixe de fora.', LONG_TOAST_MS);
  if (!photos.length && !texts.body) return avisoRapido('Descreva o produto ou anexe uma foto para publicar.');

  const listing = { ...texts, price: reais, imageKey: photos[0] ?? null, imageKeys: photos, plan };
  const { pendente, aviso, dias } = await post<NewListingReply>('/api/market', listing, { key: draft.key });
  draft.drop();
  const { category, city, condition } = texts;
  fillForm(form, { category, city, condition, 'feira-plan': plan }); // the next listing begins with the same choices
  draft.save();
  sheet.close();
  if (pendente) avisoRapido(aviso || 'Anúncio guardado, aguardando confirmação do pagamento.', LONG_TOAST_MS);
  else if (dias) avisoRapido(`Anúncio publicado! Ele fica no ar por ${dias} dias.`, LONG_TOAST_MS);
  published();
}

const showPublishError = (error: unknown) => showError(error, 'Não foi possível publicar o anúncio agora.', LONG_TOAST_MS);
