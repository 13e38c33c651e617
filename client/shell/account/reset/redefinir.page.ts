import { must } from '../../dom/query';
import { html, put } from '../../html';
import type { LinkOwner, User } from '../../records';
import { get, post } from '../../request';
import { showFailureIn, showFormMessage } from '../../ui/form';
import { failureBlock } from '../../ui/retry';
import { onSubmit } from '../../ui/submit';
import './redefinir.css';

const form = must<HTMLFormElement>('#password');
const publishing = must<HTMLFormElement>('#publishing');
const SAVED = 'Senha salva. Você já pode entrar com ela.';
const token = new URLSearchParams(location.search).get('token');

if (token) void showOwner();
else showFormMessage(form, 'Este link está sem código. Peça um novo em "Esqueci minha senha".');

/** Shows whose password this is, and then the form: a mistyped address brings the link to somebody else. */
async function showOwner() {
  try {
    const { name, username, contato } = await get<LinkOwner>(`/api/auth/reset?token=${encodeURIComponent(token ?? '')}`);
    const write = html`<a class="link" href="mailto:${contato}">${contato}</a>`;
    put(
      must('#owner'),
      html`A conta é de <b><bdi>${name}</bdi> (@${username})</b>. Não é você? Não crie a senha, e escreva para ${write}.`,
    );
    form.hidden = false;
  } catch (error) {
    form.before(failureBlock(error, () => location.reload(), { href: '/entrar?adicionar=1&senha=nova', label: 'Pedir um link novo' }));
  }
}

onSubmit(form, savePassword, showFailureIn('Não foi possível salvar a senha.'));

async function savePassword() {
  const senha = must<HTMLInputElement>('#new').value;
  if (senha.length < 6) return showFormMessage(form, 'A senha precisa ter pelo menos 6 caracteres.');
  if (senha !== must<HTMLInputElement>('#again').value) return showFormMessage(form, 'As duas senhas não são iguais.');
  // The e-mail or phone that the account was reached under before, and now is again.
  const { contato, publicam = [] } = await post<{ contato?: string; publicam?: string[] }>('/api/auth/reset', { token, senha });
  form.hidden = true;
  showFormMessage(form, contato ? `Senha salva. Entre com ${contato}: esse contato voltou a ser o da sua conta.` : SAVED, 'success');
  // Somebody else may be signed in on this device: without a form of their own, people would go on in that account.
  const { user } = await get<{ user: User | null }>('/api/session').catch(() => ({ user: null }));
  const signIn = user ? '/entrar?adicionar=1' : '/entrar';
  if (!publicam.length) return void setTimeout(() => location.replace(signIn), contato ? 6000 : 1600);
  must<HTMLAnchorElement>('a', publishing).href = signIn;
  put(must('ul', publishing), html`${publicam.map((name) => html`<li><bdi>${name}</bdi></li>`)}`);
  publishing.hidden = false;
}

onSubmit(publishing, endPublishing, showFailureIn('Não foi possível desligar agora.'));

async function endPublishing() {
  await post('/api/auth/reset/desligar', { token });
  showFormMessage(publishing, 'Tudo desligado. Agora é só entrar.', 'success');
  for (const part of publishing.querySelectorAll('p, ul, button')) part.remove();
  must('a', publishing).textContent = 'Entrar';
}
