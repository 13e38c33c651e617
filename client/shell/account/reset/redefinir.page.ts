import { must } from '../../dom/query';
import './redefinir.css';

const form = must<HTMLFormElement>('form');
const button = must<HTMLButtonElement>('button');
const notice = must('[role="status"]');
const SAVED = 'Senha salva. Você já pode entrar com ela.';
const NO_CONNECTION = 'Sem conexão com a Voralê. Tente de novo.';
const token = new URLSearchParams(location.search).get('token');

function showNotice(text: string, look: 'danger' | 'success' = 'danger') {
  notice.className = `notice ${look}`;
  notice.hidden = false;
  notice.textContent = text;
}

if (!token) {
  form.hidden = true;
  showNotice('Este link está sem código. Peça um novo em "Esqueci minha senha".');
}

form.addEventListener('submit', async (event) => {
  event.preventDefault();
  const senha = must<HTMLInputElement>('#new').value;
  if (senha.length < 6) return showNotice('A senha precisa ter pelo menos 6 caracteres.');
  if (senha !== must<HTMLInputElement>('#again').value) return showNotice('As duas senhas não são iguais.');
  button.disabled = true;
  button.textContent = 'Salvando…';
  const { failure, contact } = await savePassword(senha);
  if (failure) {
    showNotice(failure);
    button.disabled = false;
    button.textContent = 'Salvar senha';
  } else {
    form.hidden = true;
    showNotice(contact ? `Senha salva. Entre com ${contact}: esse contato voltou a ser o da sua conta.` : SAVED, 'success');
    setTimeout(() => location.replace('/entrar'), contact ? 6000 : 1600);
  }
});

/** With it, a second try after a lost answer succeeds; the link alone works only once. */
const key = crypto.randomUUID();

interface Outcome {
  failure?: string;
  /** The e-mail or phone that the account was reached under before, and now is again. */
  contact?: string;
}

async function savePassword(senha: string): Promise<Outcome> {
  try {
    const headers = { 'Content-Type': 'application/json', 'Idempotency-Key': key };
    const reply = await fetch('/api/auth/reset', { method: 'POST', headers, body: JSON.stringify({ token, senha }) });
    const { error, contato } = await reply.json().catch(() => ({}));
    if (reply.ok) return { contact: contato };
    return { failure: error || (reply.status < 500 ? 'Não foi possível salvar a senha.' : NO_CONNECTION) };
  } catch {
    return { failure: NO_CONNECTION };
  }
}
