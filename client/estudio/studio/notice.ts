import { must } from '../../shell/dom/query';
import { estado } from './state';

/** A poll clears the notices of a room: not those that nobody has had time to read. */
const MIN_NOTICE_MS = 5000;

const POLL_FAILURE = 'Sem resposta da sala. Tentando de novo…';

let shownAt = 0;

/** Each role has a line of its own. A guest's stands in the lobby, too. */
const noticeLines = () =>
  estado.papel === 'diretor' ? ['#avisoDir'] : estado.papel === 'fonte' ? ['#avisoCam', '#avisoLobby'] : ['#aviso'];

/** Writes into the notice line of the page's role, or into `alvo`; nothing clears it. */
export function avisar(texto = '', alvo?: Element) {
  shownAt = Date.now();
  for (const line of alvo ? [alvo] : noticeLines().map((selector) => must(selector)))
    if (line.textContent !== texto) line.textContent = texto; // a screen reader says it once
}

export const avisarDir = (texto = '') => avisar(texto, must('#avisoDir'));

export const avisarSemResposta = () => avisar(POLL_FAILURE);

/** What a successful poll does. */
export function limparAviso() {
  const [line] = noticeLines();
  const isRead = Date.now() - shownAt > MIN_NOTICE_MS;
  if (line && (isRead || must(line).textContent === POLL_FAILURE)) avisar();
}
