import { must } from '../../shell/dom/query';
import { readReply } from '../../shell/net/reply';
import './signin.css';

const CODE_LENGTH = 6;

const form = must<HTMLFormElement>('form');
const notice = must('#aviso');
const button = must<HTMLButtonElement>('#enviar');
const [login, senha, codigo] = ['#login', '#camposenha', '#codigo'].map((id) => must<HTMLInputElement>(id)) as [
  HTMLInputElement,
  HTMLInputElement,
  HTMLInputElement,
];
const codeBlock = must('#campo-2fa');

/** A request or a wait is under way. */
let enviando = false;
let contagem = 0;

function mostrarAviso(text: string) {
  must('#aviso-texto').textContent = text;
  notice.hidden = false;
}

function limparAviso() {
  notice.hidden = true;
  must('#aviso-texto').textContent = '';
  for (const field of [login, senha, codigo]) field.removeAttribute('aria-invalid');
}

function refuse(field: HTMLInputElement, text: string) {
  field.ariaInvalid = 'true';
  mostrarAviso(text);
  field.focus();
}

/** What the button says; while it is busy nobody can press it. */
function setButton(text: string, { busy = false, blocked = false } = {}) {
  blocked ||= busy;
  enviando = blocked;
  button.disabled = blocked;
  button.ariaBusy = String(busy);
  must('#enviar-texto').textContent = text;
}

/** Counts down until the next attempt. */
function travar(seconds: number) {
  let left = Math.max(1, Math.ceil(seconds));
  window.clearInterval(contagem);
  setButton(`Aguarde ${left}s`, { blocked: true });
  contagem = window.setInterval(() => {
    left--;
    if (left) return setButton(`Aguarde ${left}s`, { blocked: true });
    window.clearInterval(contagem);
    setButton('Entrar no painel');
  }, 1000);
}

/** The idempotency key of the next try. It stays until there is an answer: a code that was used under it opens the panel once more. */
let key: string = crypto.randomUUID();

async function signIn() {
  if (enviando) return;
  limparAviso();
  if (!login.value.trim()) {
    if (!senha.value) senha.ariaInvalid = 'true';
    return refuse(login, 'Informe o usuário ou e-mail.');
  }
  if (!senha.value) return refuse(senha, 'Informe a senha.');
  if (!codeBlock.hidden && codigo.value.length !== CODE_LENGTH) return refuse(codigo, 'Digite os 6 dígitos do app autenticador.');
  setButton('Verificando…', { busy: true });
  const request = fetch('/api/admin/login', {
    method: 'POST',
    cache: 'no-store',
    headers: { 'Content-Type': 'application/json', Accept: 'application/json', 'Idempotency-Key': key },
    body: JSON.stringify({ login: login.value.trim(), senha: senha.value, codigo: codeBlock.hidden ? '' : codigo.value }),
  });
  const reply = await readReply(request).catch(() => null);
  // A 5xx without a text comes from a proxy: its server has not judged the password.
  if (!reply || (reply.status >= 500 && !reply.data?.error)) {
    setButton('Entrar no painel');
    return mostrarAviso('Não consegui falar com o servidor. Confira a conexão e tente de novo.');
  }
  key = crypto.randomUUID();
  const { status, data } = reply;
  const { ok, error, esperar } = data ?? {};
  if (status === 200 && ok === true) {
    setButton('Abrindo o painel…', { busy: true });
    location.replace('/admin');
  } else if (status === 429) {
    mostrarAviso(error || 'Muitas tentativas. Espere alguns minutos.');
    travar(Number(esperar) || 60);
  } else {
    setButton('Entrar no painel');
    senha.value = '';
    mostrarAviso(error || 'Usuário ou senha inválidos.');
    senha.focus();
  }
}

form.addEventListener('submit', (event) => {
  event.preventDefault();
  void signIn();
});
form.addEventListener('input', () => notice.hidden || limparAviso());
// Apps show the code in two groups, and it may be pasted like that.
codigo.addEventListener('input', () => {
  const digits = codigo.value.replace(/\D/g, '').slice(0, CODE_LENGTH);
  if (digits !== codigo.value) codigo.value = digits;
});

must('#olho').addEventListener('click', ({ currentTarget }) => {
  const isShown = senha.type === 'text';
  senha.type = isShown ? 'password' : 'text';
  const eye = currentTarget as HTMLElement;
  eye.ariaPressed = String(!isShown);
  eye.ariaLabel = isShown ? 'Mostrar senha' : 'Ocultar senha';
  senha.focus({ preventScroll: true });
});

(login.value ? senha : login).focus();

fetch('/api/admin/login-meta', { cache: 'no-store', headers: { Accept: 'application/json' } })
  .then(async (reply) => {
    codeBlock.hidden = !reply.ok || (await reply.json()).totp !== true;
  })
  .catch(() => {}); // without an answer nobody is asked for a code
