import { showSignInHint } from '../../shell/account/guest';
import { carregarSelo } from '../../shell/device/video';
import { html, put } from '../../shell/html';
import { api, refusalText } from '../../shell/request';
import { cidadeLabel, loadCities } from '../../shell/session';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import type { VovovoPerfil } from '../../vovovo/records';
import { el } from './panel';

/** The dating card's fields, each with what it holds for somebody who has no profile yet. */
const FIELDS: [id: string, key: keyof VovovoPerfil, otherwise: string][] = [
  ['idade', 'age', ''],
  ['genero', 'gender', ''],
  ['pref', 'pref', 'ambos'],
  ['cidade', 'city', ''],
  ['trabalho', 'work', ''],
  ['frase', 'tagline', ''],
  ['km', 'max_km', '100'],
];
const field = (id: string) => el(`sc-vovovo-${id}`);
const typed = (id: string) => field(id).value.trim();

/** The profile has arrived. Before that, saving the card would empty what it does not know. */
let carregado = false;

/** Makes the card ready for a story that is about to be published. */
export async function prepararVovovoDoStory() {
  await Promise.all([showTime(), scPreencherCidadesVovovo(), loadCard().catch(() => {})]); // publishing tries again
}

async function showTime() {
  const selo = await carregarSelo();
  el('sc-vovovo-prazo').textContent = selo ? 'Some em 2 dias' : 'Some em 1 dia';
  el('sc-vovovo-nota').textContent = selo
    ? 'Com o Rove Divi sua foto fica 2 dias no Vovovo. Sem selo, ficaria 1 dia.'
    : 'Sua foto fica 1 dia no Vovovo. Com o Rove Divi, ficaria 2 dias.';
}

async function scPreencherCidadesVovovo() {
  if (!state.cities.length) await loadCities().catch(() => {});
  const city = typed('cidade');
  put(
    field('cidade'),
    html`<option value="">Minha cidade atual</option>${state.cities.map(({ slug, name }) => html`<option value="${slug}">${name}</option>`)}`,
  );
  fill('cidade', city);
}

function fill(id: string, value: string) {
  const place = field(id);
  place.value = value;
  // A city that is not in the list, or not yet, stays the person's own.
  if (id === 'cidade' && place.value !== value) place.append(new Option(cidadeLabel(value), value, true, true));
}

/** Fills the card with the person's profile, except for what they have typed meanwhile. */
async function loadCard() {
  if (carregado) return;
  const reply = await api<{ profile?: VovovoPerfil | null }>('/api/vovovo/profile');
  if (carregado || reply.unauthorized) return;
  carregado = true;
  for (const [id, key, otherwise] of FIELDS) if (field(id).dataset.typed === undefined) fill(id, String(reply.profile?.[key] ?? otherwise));
  scAtualizarKmVovovo();
}

function scAtualizarKmVovovo() {
  el('sc-vovovo-km-label').textContent = `${typed('km')} km`;
}
field('km').addEventListener('input', scAtualizarKmVovovo);

/** Saves the card as the person's dating profile. False when that was refused; they have been told why. */
export async function salvarVovovoDoStory(): Promise<boolean> {
  try {
    await loadCard();
    const age = Number(/^\d+$/.exec(typed('idade'))?.[0]);
    if (!(age >= 18 && age <= 99)) {
      avisoRapido('O Vovovo é só para maiores de 18. Informe sua idade no cartão.');
      field('idade').focus();
      return false;
    }
    const card = {
      enabled: true,
      age,
      gender: typed('genero') || null,
      city: typed('cidade') || null,
      work: typed('trabalho') || null,
      tagline: typed('frase') || null,
      pref: typed('pref') || 'ambos',
      max_km: Number(typed('km')) || 100,
    };
    const { profile, unauthorized } = await api<{ profile?: VovovoPerfil }>('/api/vovovo/profile', {
      method: 'POST',
      body: JSON.stringify(card),
    });
    if (unauthorized) void showSignInHint();
    if (profile && window.vovovoApp) window.vovovoApp.perfil = profile;
    return !unauthorized;
  } catch (error) {
    avisoRapido(refusalText(error, 'Não foi possível salvar seu cartão do Vovovo.'));
    return false;
  }
}
