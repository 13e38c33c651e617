import { ROTULO_TIPO, TEMAS_SALA } from '../../../../common/rooms';
import { showSignInHint } from '../../../shell/account/guest';
import { $ } from '../../../shell/dom/query';
import { html, put } from '../../../shell/html';
import { api, failureText } from '../../../shell/request';
import { state } from '../../../shell/state';
import { salaAviso } from '../../format';
import { grupos } from '../state';

const part = <E extends HTMLElement = HTMLInputElement>(name: string) => $<E>(`#grupo-${name}`) as E;

const KINDS = { ...ROTULO_TIPO, topico: 'Assunto em geral', encontro: 'Encontros / baladas' };
const THEMES = { ...TEMAS_SALA, geral: 'Tema geral', politica: 'Política e atualidades' };

const WORDS = {
  publica: { title: 'Nova sala aberta', publish: 'Criar sala', name: 'Nome da sala (ex.: Bordado e artesanato)' },
  privada: { title: 'Novo grupo privado com voz', publish: 'Criar grupo privado', name: 'Nome do grupo (ex.: Sócios da loja, Família…)' },
};

const options = (choices: Record<string, string>) =>
  html`${Object.entries(choices).map(([key, name]) => html`<option value="${key}">${name}</option>`)}`;

/** Wires the form that opens a room or a group. */
export function startForm() {
  put(part('kind'), options(KINDS));
  put(part('tema'), options(THEMES));
  $('#btn-criar-grupo')?.addEventListener('click', () => abrirFormGrupo('publica'));
  $('#btn-criar-grupo-privado')?.addEventListener('click', () => abrirFormGrupo('privada'));
  part('cancel').addEventListener('click', () => (part('form').hidden = true));
  part('form').addEventListener('submit', (event) => {
    event.preventDefault();
    void salvarGrupo();
  });
}

export function abrirFormGrupo(tipo: string) {
  grupos.formTipo = tipo === 'privada' ? tipo : 'publica';
  const isPrivate = tipo === 'privada';
  const { title, publish, name } = WORDS[grupos.formTipo];
  fillCities();
  part('form-title').textContent = title;
  part('publish').textContent = publish;
  part('name').placeholder = name;
  part('voz-campo').hidden = !isPrivate;
  part('voz-on').checked = isPrivate;
  for (const select of [part('kind'), part('tema')]) (select.parentElement as HTMLElement).hidden = isPrivate;
  part('form').hidden = false;
  part('form').scrollIntoView({ behavior: 'smooth', block: 'center' });
  part('name').focus({ preventScroll: true });
}

/** Once, as soon as the cities are known. */
function fillCities() {
  const select = part<HTMLSelectElement>('city');
  if (select.length || !state.cities.length) return;
  const cities = Object.fromEntries(state.cities.map(({ slug, name }) => [slug, name]));
  put(select, options({ ...cities, todas: 'Brasil inteiro' }));
  select.value = state.city;
}

const ONLY_WITH_SEAL =
  'Grupos privados com voz são exclusivos para usuários com selo verificado. Você pode obter o Rove Divi na página do selo.';

export async function salvarGrupo() {
  if (!state.user) return showSignInHint();
  const name = part('name').value.trim();
  if (name.length < 3) return salaAviso('Dê um nome (mín. 3 letras).');
  const publish = part<HTMLButtonElement>('publish');
  if (publish.disabled) return;
  publish.disabled = true;
  try {
    const body = JSON.stringify({
      name,
      about: part('about').value.trim(),
      city: part('city').value || 'todas',
      kind: part('kind').value,
      tema: part('tema').value,
      tipo: grupos.formTipo,
      voz: part('voz-on').checked,
    });
    const reply = await api<{ id?: number }>('/api/groups', { method: 'POST', body });
    if (reply.unauthorized) return showSignInHint();
    if (reply.id) location.assign(`/grupos/${reply.id}`);
  } catch (error) {
    const text = failureText(error);
    salaAviso(/selo/i.test(text) ? ONLY_WITH_SEAL : text);
  } finally {
    publish.disabled = false;
  }
}
