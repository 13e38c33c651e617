import { isDatingAge } from '../../../../common/dating';
import { cidadeLabel, loadCities } from '../../../shell/city';
import { carregarSelo } from '../../../shell/device/video';
import { html, put } from '../../../shell/html';
import { get, post, showError } from '../../../shell/request';
import { state } from '../../../shell/state';
import { avisoRapido } from '../../../shell/toast';
import type { VovovoPerfil } from '../../../vovovo/records';
import { el } from './panel';

/** The card's fields, by the key of the profile that each one edits. */
const scCamposVovovo = () => ({
  age: el('sc-vovovo-idade'),
  gender: el('sc-vovovo-genero'),
  pref: el('sc-vovovo-pref'),
  city: el('sc-vovovo-cidade'),
  work: el('sc-vovovo-trabalho'),
  tagline: el('sc-vovovo-frase'),
  max_km: el('sc-vovovo-km'),
});
const fields = scCamposVovovo();
type FieldName = keyof typeof fields;

const DEFAULTS: Partial<Record<FieldName, string>> = { pref: 'ambos', max_km: '100' };
const readValue = (name: FieldName) => fields[name].value.trim();

/** The profile has arrived since the panel was opened. */
let carregado = false;

/** Fills the card each time the creation panel opens. */
export async function prepararVovovoDoStory() {
  carregado = false; // another device may have changed it since the last story
  await Promise.all([showLifetime(), scPreencherCidadesVovovo(), loadProfile().catch(() => {})]); // publishing tries again
}

async function showLifetime() {
  const selo = await carregarSelo();
  el('sc-vovovo-prazo').textContent = selo ? 'Some em 2 dias' : 'Some em 1 dia';
  el('sc-vovovo-nota').textContent = selo
    ? 'Com o Rove Divi sua foto fica 2 dias no Vovovo. Sem selo, ficaria 1 dia.'
    : 'Sua foto fica 1 dia no Vovovo. Com o Rove Divi, ficaria 2 dias.';
}

async function scPreencherCidadesVovovo() {
  if (!state.cities.length) await loadCities().catch(() => {}); // "Minha cidade atual" is enough to publish
  const city = readValue('city');
  put(
    fields.city,
    html`<option value="">Minha cidade atual</option>${state.cities.map(({ slug, name }) => html`<option value="${slug}">${name}</option>`)}`,
  );
  setValue('city', city);
}

function setValue(name: FieldName, value: string) {
  const field = fields[name];
  field.value = value;
  // The profile's city is kept even when the list lacks it or has not arrived.
  if (name === 'city' && field.value !== value) field.append(new Option(cidadeLabel(value), value, true, true));
}

/** Fills the card from the profile, except for the fields edited meanwhile. */
async function loadProfile() {
  if (carregado) return;
  const { profile } = await get<{ profile?: VovovoPerfil | null }>('/api/vovovo/profile');
  if (carregado) return;
  carregado = true;
  for (const name of Object.keys(fields) as FieldName[])
    if (!editedFields.has(fields[name])) setValue(name, String(profile?.[name] ?? DEFAULTS[name] ?? ''));
  scAtualizarKmVovovo();
}

function scAtualizarKmVovovo() {
  el('sc-vovovo-km-label').textContent = `${readValue('max_km')} km`;
}

/** Only these are sent: another device may have changed the rest. */
const editedFields = new Set<HTMLElement>();
for (const field of Object.values(fields)) field.addEventListener('input', () => editedFields.add(field));
fields.max_km.addEventListener('input', scAtualizarKmVovovo);

/** Saves the card as the user's dating profile. False when that failed; the reason has been shown. */
export async function salvarVovovoDoStory(): Promise<boolean> {
  try {
    await loadProfile();
    const age = Number(/^\d+$/.exec(readValue('age'))?.[0]);
    const isAgeValid = isDatingAge(age);
    fields.age.ariaInvalid = String(!isAgeValid);
    if (!isAgeValid) {
      avisoRapido('O Vovovo é só para maiores de 18. Informe sua idade no cartão.');
      fields.age.focus({ preventScroll: true });
      fields.age.scrollIntoView({ block: 'center' }); // focusing alone may leave it under the sticky buttons
      return false;
    }
    const card = {
      age,
      gender: readValue('gender') || null,
      city: readValue('city') || null,
      work: readValue('work') || null,
      tagline: readValue('tagline') || null,
      pref: readValue('pref') || 'ambos',
      max_km: Number(readValue('max_km')) || 100,
    };
    const edited = Object.entries(card).filter(([name]) => editedFields.has(fields[name as FieldName]));
    const changes = { enabled: true, ...Object.fromEntries(edited) };
    const { profile } = await post<{ profile?: VovovoPerfil }>('/api/vovovo/profile', changes);
    editedFields.clear();
    if (profile && window.vovovoApp) window.vovovoApp.perfil = profile;
    return true;
  } catch (error) {
    showError(error, 'Não foi possível salvar seu cartão do Vovovo.');
    return false;
  }
}
