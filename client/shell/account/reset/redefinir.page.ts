import { must } from '../../dom/query';
import './redefinir.css';

const form = must<HTMLFormElement>('form');
const button = must<HTMLButtonElement>('button');
const notice = must('[role="status"]');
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
  const failure = await savePassword(senha);
  if (failure) {
    showNotice(failure);
    button.disabled = false;
    button.textContent = 'Salvar senha';
  } else {
    form.hidden = true;
    showNotice('Senha salva. Você já pode entrar com ela.', 'success');
    setTimeout(() => location.replace('/entrar'), 1600);
  }
});

/** With it, a second try after a lost answer succeeds; the link alone works only once. */
const key = crypto.randomUUID();

/** Sends the new password; resolves with the text of a failure. */
async function savePassword(senha: string): Promise<string | undefined> {
  try {
    const headers = { 'Content-Type': 'application/json', 'Idempotency-Key': key };
    const reply = await fetch('/api/auth/reset', { method: 'POST', headers, body: JSON.stringify({ token, senha }) });
    if (reply.ok) return undefined;
    const { error } = await reply.json().catch(() => ({}));
    return error || 'Não foi possível salvar a senha.';
  } catch {
    return 'Sem conexão com a Voralê. Tente de novo.';
  }
}
