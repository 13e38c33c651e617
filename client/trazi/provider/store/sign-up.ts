import { must } from '../../../shell/dom/query';
import { wait } from '../../../shell/dom/timing';
import { failureText, post } from '../../../shell/request';
import { state } from '../../../shell/state';
import { withBusyButton } from '../../../shell/ui/busy-button';
import { formValues } from '../../../shell/ui/form';
import type { StatusCadastro } from '../../records';
import { estado } from './state';
import { view } from './view';

/** So that the answer can be read before the panel takes its place. */
const ANSWER_MS = 700;

const form = must<HTMLFormElement>('#par-cadastro', view);

function showMessage(text: string, look = '') {
  const message = must('#pc-msg', form);
  message.className = `notice ${look}`;
  message.textContent = text;
  message.hidden = !text;
}

/** Shows the form that registers a store or a courier, with what the account knows already. */
export function showSignUp() {
  showMessage('');
  const { phone, city } = state.user ?? {};
  const known = { contact: phone, city: state.cities.find(({ slug }) => slug === city)?.name };
  for (const [name, value] of Object.entries(known)) (form.elements.namedItem(name) as HTMLInputElement).value ||= value ?? '';
}

form.addEventListener('submit', (event) => {
  event.preventDefault();
  const register = async () => {
    const { partner } = await post<{ partner: { code: string; status: StatusCadastro } }>('/api/trazi/partners', formValues(form));
    showMessage(`Cadastro ${partner.code} enviado. Status: ${partner.status}.`, 'success');
    await wait(ANSWER_MS);
    await estado.recarregar();
  };
  void withBusyButton(must<HTMLButtonElement>('#pc-enviar', form), register, (error) => showMessage(failureText(error), 'danger'));
});
