import { EVENT_KIND_LABEL } from '../../../common/events';
import { showSignInHint } from '../../shell/account/guest';
import { fillCitySelect, onCity } from '../../shell/city';
import { keepFormDraft } from '../../shell/device/form-draft';
import { getPosition } from '../../shell/device/position';
import { choose } from '../../shell/dom/choose';
import { must } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import { post, showError } from '../../shell/request';
import { showSheet } from '../../shell/sheet';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { withBusyButton } from '../../shell/ui/busy-button';
import { formValues } from '../../shell/ui/form';
import { onSubmit } from '../../shell/ui/submit';
import { requireMoment, requireWhole } from '../../shell/ui/typed-field';
import type { Evento } from '../records';
import { view } from './view';

const POSITION_TIMEOUT_MS = 15_000;
const TOAST_MS = 4000;

const sheet = must<HTMLDialogElement>('#evento-form-card', view);
const form = must<HTMLFormElement>('#evento-form', sheet);
const positionButton = must<HTMLButtonElement>('#ev-geo', sheet);
const positionStatus = must('#ev-geo-status', sheet);
const citySelect = must<HTMLSelectElement>('#ev-city', sheet);
const field = (name: string) => form.elements.namedItem(name) as HTMLInputElement;

/** `published` shows the new event. */
export function initEventos(published: (id: number) => unknown) {
  put(
    must('#ev-kind', sheet),
    html`${Object.entries(EVENT_KIND_LABEL).map(([kind, label]) => html`<option value="${kind}">${label}</option>`)}`,
  );
  const showCities = () => {
    fillCitySelect(citySelect);
    if (!draft.begun) choose(citySelect, ownCity());
  };
  const draft = keepFormDraft(form, 'evento', showPosition);
  onCity(showCities);
  showCities();

  must('#btn-novo-evento', view).addEventListener('click', () => {
    if (!state.user) return showSignInHint('publicar');
    if (!draft.begun) choose(citySelect, ownCity());
    showSheet(sheet);
  });
  must('#ev-cancel', sheet).addEventListener('click', () => sheet.close());
  positionButton.addEventListener('click', async () => {
    if (!('geolocation' in navigator)) return avisoRapido('Geolocalização não suportada.');
    positionStatus.textContent = 'Obtendo localização…';
    const { key } = draft;
    const position = await withBusyButton(positionButton, () => getPosition({ timeout: POSITION_TIMEOUT_MS, enableHighAccuracy: true }));
    if (key !== draft.key) return; // published meanwhile: the position belongs to no other event
    if (!position) {
      positionStatus.textContent = 'Não foi possível obter localização.';
      return;
    }
    field('lat').value = String(position.lat);
    field('lng').value = String(position.lng);
    draft.save();
    showPosition();
  });
  const publish = async () => {
    if (!state.user) return showSignInHint('publicar');
    if (!field('title').value.trim()) return avisoRapido('Informe o nome do evento.');
    const { id } = await post<Pick<Evento, 'id'>>('/api/events', readEvent(), { key: draft.key });
    avisoRapido('Evento publicado com sucesso!');
    sheet.close();
    draft.drop();
    published(id);
  };
  onSubmit(form, publish, (error) => showError(error, 'Erro ao publicar evento.', TOAST_MS));
}

/** Where a new event most likely is. */
const ownCity = () => state.user?.city || state.city;

function showPosition() {
  const [lat, lng] = [field('lat').value, field('lng').value];
  positionStatus.textContent = lat && lng ? `Localização capturada (${Number(lat).toFixed(3)}, ${Number(lng).toFixed(3)})` : '';
}

function readEvent() {
  const { lat, lng, ticketEnabled, ticketPrice, ticketCustom, ticketColor, ticketSponsor, ...values } = formValues(form);
  const event = {
    title: values.title,
    kind: values.kind,
    city: values.city,
    place: values.place,
    startsAt: requireMoment(field('when')),
    description: values.description,
    lat: lat ? Number(lat) : null,
    lng: lng ? Number(lng) : null,
    ticketEnabled: !!ticketEnabled,
  };
  if (!ticketEnabled) return event; // the fields for tickets are hidden, so nobody could mend them
  return {
    ...event,
    ticketPrice,
    ticketQty: requireWhole(field('ticketQty'), 0, 100_000),
    ticketCustom,
    ticketColor,
    ticketSponsor,
    ticketFrom: requireMoment(field('ticketFrom')),
    ticketUntil: requireMoment(field('ticketUntil')),
    ticketRotating: !!values.ticketRotating,
    ticketPhoto: !!values.ticketPhoto,
  };
}
