import { $ } from '../../dom/query';
import { element } from '../../html';
import type { User } from '../../records';
import { api } from '../../request';
import { navigateTo } from '../../router';
import { loadSession, onSession } from '../../session';
import { showSheet } from '../../sheet';
import { state } from '../../state';
import { formValues, submitForm } from '../../ui/form';
import { popularEstadosCadastro } from '../signin/states';
import view from './form.html';
import './profile-form.css';

const dialog = element<HTMLDialogElement>(view);
const form = $<HTMLFormElement>('form', dialog) as HTMLFormElement;
const field = <E = HTMLInputElement>(name: string) => form.elements.namedItem(name) as E;
document.body.append(dialog);

for (const name of ['nascimento', 'sexo', 'endereco']) field(name).required = true;
field<HTMLSelectElement>('sexo').options[0]?.replaceChildren('Escolha…');

/** Writes what is known into the fields that are still empty. */
function fill(known: Record<string, string | null | undefined>) {
  for (const [name, value] of Object.entries(known)) field(name).value ||= value ?? '';
}

/** The account's condominium, unless its text is damaged. */
function condominium({ address_extra }: User): Record<string, string> | null {
  try {
    return JSON.parse(address_extra ?? 'null');
  } catch {
    return null;
  }
}

/** Asks somebody for the personal data that their account lacks. */
export async function abrirPerfilObrigatorio() {
  const { user } = state;
  if (!user) return;
  const { name: nome, email, phone: celular, birthdate: nascimento, gender: sexo, address: endereco } = user;
  const cidade = state.cities.find(({ slug }) => slug === user.city)?.name ?? user.city;
  fill({ nome, email, celular, nascimento, sexo, endereco, cidade });
  const home = condominium(user);
  if (home) {
    field('condominio').value = 'sim';
    fill({ condominio_nome: home.nome, quadra: home.quadra, bloco: home.bloco, apto: home.apto, complemento: home.complemento });
  }
  document.body.classList.add('perfil-obrig-aberto'); // the tour stays away
  showSheet(dialog);
  field('celular').focus();
  await popularEstadosCadastro(field('estado'), 'Estado (opcional)');
  fill({ estado: user.state });
}

dialog.addEventListener('close', () => document.body.classList.remove('perfil-obrig-aberto'));
onSession(() => dialog.close());

form.addEventListener('submit', (event) => {
  event.preventDefault();
  return submitForm(form, 'Salvando…', async () => {
    const data = formValues(form);
    const body = JSON.stringify({ ...data, condominio: data.condominio === 'sim' });
    const reply = await api('/api/me/profile', { method: 'POST', body });
    if (!reply?.ok) throw new Error(reply?.error || 'Não foi possível salvar seus dados.');
    await loadSession();
    await navigateTo(location.pathname + location.search, false);
  });
});
