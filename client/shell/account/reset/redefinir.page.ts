import './redefinir.css';

const find = <E extends HTMLElement>(selector: string) => document.querySelector(selector) as E;
const form = find<HTMLFormElement>('form');
const button = find<HTMLButtonElement>('button');
const notice = find('[role="status"]');
const token = new URLSearchParams(location.search).get('token');

function tell(text: string, look: 'danger' | 'success' = 'danger') {
  notice.className = `notice ${look}`;
  notice.hidden = false;
  notice.textContent = text;
}

if (!token) {
  form.hidden = true;
  tell('Este link está sem código. Peça um novo em "Esqueci minha senha".');
}

form.addEventListener('submit', async (event) => {
  event.preventDefault();
  const senha = find<HTMLInputElement>('#new').value;
  if (senha.length < 6) return tell('A senha precisa ter pelo menos 6 caracteres.');
  if (senha !== find<HTMLInputElement>('#again').value) return tell('As duas senhas não são iguais.');
  button.disabled = true;
  button.textContent = 'Salvando…';
  const failure = await save(senha);
  if (failure) {
    tell(failure);
    button.disabled = false;
    button.textContent = 'Salvar senha';
  } else {
    form.hidden = true;
    tell('Senha salva. Você já pode entrar com ela.', 'success');
    setTimeout(() => location.replace('/entrar'), 1600);
  }
});

/** Sends the new password; gives the text of what went wrong, if anything did. */
async function save(senha: string): Promise<string | undefined> {
  try {
    const headers = { 'Content-Type': 'application/json' };
    const reply = await fetch('/api/auth/reset', { method: 'POST', headers, body: JSON.stringify({ token, senha }) });
    if (reply.ok) return undefined;
    const { error } = await reply.json().catch(() => ({}));
    return error || 'Não foi possível salvar a senha.';
  } catch {
    return 'Sem conexão com a Voralê. Tente de novo.';
  }
}
