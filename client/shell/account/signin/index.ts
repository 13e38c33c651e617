import { onCity } from '../../city';
import { tabStorage } from '../../device/storage';
import { must } from '../../dom/query';
import { html, put } from '../../html';
import type { User } from '../../records';
import { post } from '../../request';
import { navigateTo, runIsolated } from '../../router';
import { loadSession, TROCA_CONTA_KEY } from '../../session';
import { state } from '../../state';
import { avisoRapido } from '../../toast';
import { formValues, showFailureIn, showFieldError, showFormMessage } from '../../ui/form';
import { onSubmit } from '../../ui/submit';
import { tabs } from '../../ui/tabs';
import { returnToDoFormulario } from '../return';
import { syncAccount } from '../tab-sync';
import { drawProviders } from './providers';
import './signin.css';
import view from './signin.html';
import { filtrarCidadesPorEstado, popularEstadosCadastro } from './states';
import street from './street.html';

/** What the server could not do for somebody who came back from a provider. */
const ERRO_LOGIN = new Map([
  ['sessao-expirada', 'O tempo para concluir o login acabou. Tente de novo — é rápido.'],
  ['provedor', 'O provedor não liberou seu perfil. Tente outra conta ou outro provedor.'],
  ['access_denied', 'Você cancelou a autorização no provedor. Pode escolher outra conta quando quiser.'],
  [
    'google-nao-configurado',
    "O login com Google ainda não está configurado nesta instalação. Entre com usuário e senha ou use a aba 'Fazer cadastro' para criar sua conta agora mesmo.",
  ],
]);

const page = must('#entrar-page');
const states = () => must<HTMLSelectElement>('#cad-estado', page);
const cities = () => must<HTMLSelectElement>('#cad-cidade', page);

type Tab = 'login' | 'cadastro';

/** Shows a tab and its panel. Set when the forms are drawn. */
let alternarAbaEntrar: (tab: Tab) => void;

/** Opens the screen where people sign in or create an account. */
export async function showEntrarView(tab: Tab = location.pathname.toLowerCase() === '/cadastro' ? 'cadastro' : 'login') {
  const query = new URLSearchParams(location.search);
  if (state.user && query.get('adicionar') !== '1') {
    await loadSession(); // the account may have been signed out elsewhere
    return state.user ? location.replace(returnToDoFormulario()) : location.reload();
  }

  if (!page.firstElementChild) {
    put(page, html`${street}${view}`);
    setupEntrarEvents(must('.signin', page));
  }
  alternarAbaEntrar(tab);
  showForgot(query.get('senha') === 'nova', false);

  const formerAccount = tabStorage.get(TROCA_CONTA_KEY);
  Object.assign(must('#signin-switched', page), {
    hidden: !formerAccount,
    textContent: `Você saiu de ${formerAccount}. Entre com a outra conta.`,
  });

  const error = query.get('erro');
  showFormMessage(page, error === null ? '' : (ERRO_LOGIN.get(error) ?? 'Não foi possível concluir o login. Tente novamente.'));

  runIsolated(popularCidadesCadastro);
  return drawProviders(page);
}

async function popularCidadesCadastro() {
  const selects = [states(), cities()] as const;
  await popularEstadosCadastro(selects[0]);
  filtrarCidadesPorEstado(...selects);
}

// The list of cities may have failed when the form was opened.
onCity(() => page.firstElementChild && popularCidadesCadastro());

function setupEntrarEvents(screen: HTMLElement) {
  alternarAbaEntrar = tabs<Tab>(must('.tabs', screen), (tab) => {
    history.replaceState(history.state, '', (tab === 'cadastro' ? '/cadastro' : '/entrar') + location.search); // `returnTo` stays
    showFormMessage(page, '');
  });
  onSubmit(must('#form-login', screen), signIn, showFailureIn('Não foi possível entrar.'));
  onSubmit(must('#form-forgot', screen), requestLink, showFailureIn('Não foi possível pedir o link agora.'));
  onSubmit(must('#form-cadastro', screen), register, showFailureIn('Erro ao criar conta. Tente novamente.'));
  screen.addEventListener('click', ({ target }) => {
    const { openTab, senha } = (target as Element).closest('button')?.dataset ?? {};
    if (senha) {
      const address = new URL(location.href);
      address.searchParams.set('senha', senha);
      history.replaceState(history.state, '', address); // where the session comes late, the screen is opened again
      showForgot(senha === 'nova');
    }
    if (openTab) must(`#tab-${openTab}`, screen).click();
  });
  states().addEventListener('change', () => filtrarCidadesPorEstado(states(), cities()));
  // A city that is chosen first brings its state.
  cities().addEventListener('change', () => (states().value ||= cities().value.slice(-2)));
}

/** Signs somebody in and goes back to where they came from. */
async function authenticate(path: string, body: object, failure: string): Promise<User> {
  const { user } = (await post<{ user?: User } | null>(path, body)) ?? {};
  if (!user) throw new Error(failure);
  const returnTo = returnToDoFormulario();
  if (state.user) {
    syncAccount(user.sub); // the other tabs still show the former account
    location.assign(returnTo); // what runs for the former account (calls, radio) read the user only once
  } else {
    await loadSession();
    if (!state.user) throw new Error('Não deu para abrir sua conta. Confira a conexão e se o navegador aceita cookies.');
    page.replaceChildren(); // with the password that was typed
    void navigateTo(returnTo);
  }
  return user;
}

async function signIn(form: HTMLFormElement) {
  const { login, senha } = formValues(form);
  if (!login || !senha) return showFormMessage(form, 'Informe seu usuário (ou e-mail) e sua senha.');
  await authenticate('/api/auth/login', { login, senha }, 'Não foi possível entrar.');
}

async function requestLink(form: HTMLFormElement) {
  const { login } = formValues(form);
  if (!login) return;
  must('.btn', form).textContent = 'Enviar link'; // again, where one has been asked for
  const reply = await post<{ mensagem?: string } | null>('/api/auth/forgot', { login });
  showFormMessage(form, reply?.mensagem || 'Se este usuário existir, o link chega em instantes.', 'success');
  must('.btn', form).textContent = 'Link pedido';
}

async function register(form: HTMLFormElement) {
  const data = formValues(form);
  const { nome = '', celular = '', email, senha = '' } = data;
  const digits = celular.replace(/\D/g, '').length;
  if (nome.length < 2) return showFieldError(form, 'nome', 'Por favor, digite seu nome ou apelido (mínimo 2 letras).');
  if (!email && digits < 10) return showFieldError(form, 'celular', 'Informe seu celular com DDD ou um e-mail válido.', 'email');
  if (celular && digits < 10) return showFieldError(form, 'celular', 'Informe seu celular completo com DDD.');
  if (senha.length < 6) return showFieldError(form, 'senha', 'Escolha uma senha com pelo menos 6 caracteres.');
  const body = { ...data, condominio: data.condominio === 'sim' };
  const user = await authenticate('/api/auth/register', body, 'Não foi possível concluir o cadastro.');
  avisoRapido(`Conta criada com sucesso! Bem-vindo(a) à Voralê, ${user.name}!`, 4000);
}

function showForgot(shown: boolean, focuses = true) {
  must('#form-login', page).hidden = shown;
  must('#form-forgot', page).hidden = !shown;
  showFormMessage(page, '');
  if (focuses) must(shown ? '#forgot-name' : '[data-senha=nova]', page).focus();
}
