import { parseReais } from '../../../common/money';
import { showSignInHint } from '../../shell/account/guest';
import { onCity } from '../../shell/city';
import { accountKey } from '../../shell/device/draft';
import { deviceStorage } from '../../shell/device/storage';
import { must } from '../../shell/dom/query';
import { isUnauthorized, post, refusalText, showError } from '../../shell/request';
import { onSession } from '../../shell/session';
import { showSheet } from '../../shell/sheet';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { withBusyButton } from '../../shell/ui/busy-button';
import { formValues } from '../../shell/ui/form';
import type { NewListingReply } from '../records';
import { chooseSaved, fillCities } from './choices';
import { attachedPhotos, initPhotos, missingPhotos, setPhotos } from './photos';
import { form, publishButton, sheet } from './view';

/** These are empty again after a listing was published; the choices stay as they are. */
const TEXTS = ['title', 'price', 'body', 'contact', 'pickupAddress'];
const LONG_TOAST_MS = 5000;

interface Draft {
  key?: string;
  /** Empty where nothing but choices is stored: then nobody has begun a listing. */
  text?: string;
  values: Record<string, string>;
  photos: string[];
}

/** The idempotency key of the listing being written: after a lost answer, a reload or in a second tab it is still the same one. */
let key = crypto.randomUUID() as string;

const field = (name: string) => form.elements.namedItem(name) as HTMLInputElement;
const draftKey = () => accountKey('anuncio');

/** `published` draws the market anew. */
export function initComposer(published: () => unknown) {
  initPhotos(isMember, saveDraft);
  must('#feira-cancel', sheet).addEventListener('click', () => sheet.close());
  form.addEventListener('input', saveDraft);
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    void withBusyButton(publishButton, () => publish(published), showPublishError);
  });
  onCity(fillCities);
  fillCities();
  onSession(restoreDraft);
  restoreDraft();
}

const isMember = () => {
  if (!state.user) void showSignInHint();
  return !!state.user;
};

export function openListingForm() {
  if (isMember() && !sheet.open) showSheet(sheet);
}

function saveDraft() {
  const [values, photos] = [formValues(form), attachedPhotos()];
  const text = [...TEXTS.map((name) => values[name]), ...photos].join('');
  deviceStorage.setJson(draftKey(), { key, text, values, photos } satisfies Draft);
}

/** What this account has begun to write, also before a reload. */
function restoreDraft() {
  const draft = (state.user && deviceStorage.getJson<Draft>(draftKey())) || undefined;
  const { values = {}, photos = [] } = draft ?? {};
  key = draft?.key ?? crypto.randomUUID();
  for (const name of TEXTS) field(name).value = values[name] ?? '';
  if (values.condition) field('condition').value = values.condition;
  chooseSaved(values.category, values.city);
  setPhotos(photos);
}

async function publish(published: () => unknown) {
  if (!isMember()) return;
  const { title = '', price, category, city, contact, pickupAddress, body, condition, 'feira-plan': plan = 'free' } = formValues(form);
  const photos = attachedPhotos();
  const reais = parseReais(price ?? '');
  if (title.length < 3) return avisoRapido('Dê um título ao anúncio (mín. 3 letras).');
  if (Number.isNaN(reais)) return avisoRapido('Preço inválido.');
  if (missingPhotos().length) return avisoRapido('Uma foto não foi enviada. Tente de novo ou deixe de fora.', LONG_TOAST_MS);
  if (!photos.length && !body) return avisoRapido('Descreva o produto ou anexe uma foto para publicar.');

  const listing = {
    title,
    price: reais,
    category,
    city,
    contact,
    pickupAddress,
    body,
    condition,
    imageKey: photos[0] ?? null,
    imageKeys: photos,
    plan,
  };
  const { pendente, aviso, dias } = await post<NewListingReply>('/api/market', listing, { key });
  key = crypto.randomUUID();
  for (const name of TEXTS) field(name).value = '';
  setPhotos([]);
  saveDraft();
  sheet.close();
  if (pendente) avisoRapido(aviso || 'Anúncio guardado, aguardando confirmação do pagamento.', LONG_TOAST_MS);
  else if (dias) avisoRapido(`Anúncio publicado! Ele fica no ar por ${dias} dias.`, LONG_TOAST_MS);
  published();
}

const showPublishError = (error: unknown) =>
  isUnauthorized(error) ? showError(error) : avisoRapido(refusalText(error, 'Não foi possível publicar o anúncio agora.'), LONG_TOAST_MS);
