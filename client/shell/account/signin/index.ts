import { $ } from '../../dom/query';
import { html, put } from '../../html';
import type { User } from '../../records';
import { api } from '../../request';
import { navigateTo, runIsolated } from '../../router';
import { loadSession } from '../../session';
import { state } from '../../state';
import { avisoRapido } from '../../toast';
import { formValues, showFieldError, showFormMessage, submitForm } from '../../ui/form';
import { returnToDoFormulario } from '../return';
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

const page = $('#entrar-page') as HTMLElement;
const find = <E extends HTMLElement = HTMLElement>(selector: string) => $<E>(selector, page) as E;

type Tab = 'login' | 'cadastro';

/** Opens the screen where people sign in or make an account. */
export function showEntrarView(tab: Tab = location.pathname.toLowerCase() === '/cadastro' ? 'cadastro' : 'login') {
  const query = new URLSearchParams(location.search);
  if (state.user && query.get('adicionar') !== '1') return location.replace(returnToDoFormulario());

  if (!page.firstElementChild) put(page, html`${street}${view}`);
  alternarAbaEntrar(tab);

  const left = sessionStorage.getItem('vorale_troca_de');
  find('#signin-switched').hidden = !left;
  find('#signin-switched').textContent = `Você saiu de ${left}. Entre com a outra conta.`;

  const error = query.get('erro');
  showFormMessage(page, error === null ? '' : (ERRO_LOGIN.get(error) ?? 'Não foi possível concluir o login. Tente novamente.'));

  runIsolated(() => popularEstadosCadastro(find('#cad-estado')));
  return drawProviders(page);
}

function alternarAbaEntrar(tab: Tab) {
  for (const name of ['login', 'cadastro']) {
    find(`#tab-${name}`).ariaSelected = String(name === tab);
    find(`#panel-${name}`).hidden = name !== tab;
  }
}

const post = (path: string, body: object) => api(path, { method: 'POST', body: JSON.stringify(body) });

/** Signs somebody in and goes back to where they came from. */
async function enter(path: string, body: object, failure: string): Promise<User> {
  const reply = await post(path, body);
  if (!reply?.ok || !reply.user) throw new Error(reply?.error || failure);
  const back = returnToDoFormulario();
  if (state.user) {
    location.assign(back); // what runs for the account before (calls, radio) has asked only once who it is
  } else {
    await loadSession();
    if (!state.user) throw new Error('Não deu para abrir sua conta. Confira a conexão e se o navegador aceita cookies.');
    page.replaceChildren(); // with the password that was typed
    runIsolated(() => navigateTo(back));
  }
  return reply.user;
}

const forms: Record<string, (form: HTMLFormElement) => unknown> = {
  'form-login'(form) {
    const { login, senha } = formValues(form);
    if (!login || !senha) return showFormMessage(form, 'Informe seu usuário (ou e-mail) e sua senha.');
    return submitForm(form, 'Entrando…', () => enter('/api/auth/login', { login, senha }, 'Não foi possível entrar.'));
  },

  'form-forgot'(form) {
    const { login } = formValues(form);
    if (!login) return;
    const ask = async () => {
      const reply = await post('/api/auth/forgot', { login });
      showFormMessage(form, reply?.mensagem || 'Se este usuário existir, o link chega em instantes.', 'success');
    };
    return submitForm(form, 'Enviando…', ask, 'Link pedido');
  },

  'form-cadastro'(form) {
    const data = formValues(form);
    const { nome = '', celular = '', email, senha = '' } = data;
    const digits = celular.replace(/\D/g, '').length;
    if (nome.length < 2) return showFieldError(form, 'nome', 'Por favor, digite seu nome ou apelido (mínimo 2 letras).');
    if (!email && digits < 10) return showFieldError(form, 'celular', 'Informe seu celular com DDD ou um e-mail válido.');
    if (celular && digits < 10) return showFieldError(form, 'celular', 'Informe seu celular completo com DDD.');
    if (senha.length < 6) return showFieldError(form, 'senha', 'Escolha uma senha com pelo menos 6 caracteres.');
    return submitForm(form, 'Criando sua conta…', async () => {
      const body = { ...data, condominio: data.condominio === 'sim' };
      const user = await enter('/api/auth/register', body, 'Não foi possível concluir o cadastro.');
      avisoRapido(`Conta criada com sucesso! Bem-vindo(a) à Voralê, ${user.name}!`, 4000);
    });
  },
};

function showForgot(asked: boolean) {
  find('#form-login').hidden = asked;
  find('#form-forgot').hidden = !asked;
  showFormMessage(page, '');
  if (asked) find('#forgot-name').focus();
  else find('[data-forgot="true"]').focus();
}

// Everything is heard on the section, which is there before the forms are: none of them can send itself.
page.addEventListener('submit', (event) => {
  event.preventDefault();
  const form = event.target as HTMLFormElement;
  forms[form.id]?.(form);
});

page.addEventListener('click', ({ target }) => {
  const { tab, forgot } = (target as Element).closest('button')?.dataset ?? {};
  if (forgot) showForgot(forgot === 'true');
  if (!tab) return;
  history.replaceState(history.state, '', (tab === 'cadastro' ? '/cadastro' : '/entrar') + location.search); // `returnTo` stays
  showFormMessage(page, '');
  alternarAbaEntrar(tab as Tab);
  find(`#tab-${tab}`).focus();
});

page.addEventListener('keydown', ({ key, target }) => {
  if ((target as Element).role === 'tab' && /^Arrow(Left|Right)$/.test(key)) find('[role="tab"][aria-selected="false"]').click();
});

page.addEventListener('change', ({ target }) => {
  if ((target as Element).id === 'cad-estado') filtrarCidadesPorEstado(find('#cad-estado'), find('#cad-cidade'));
});
