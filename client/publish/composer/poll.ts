import { add, html, put } from '../../shell/html';
import { avisoRapido } from '../../shell/toast';
import { composer, part } from '../field';
import type { NovoPost } from '../records';

type Poll = NonNullable<NovoPost['poll']>;

const MOST_OPTIONS = 6;

const question = () => part<HTMLInputElement>('.question');
const options = () => [...composer.querySelectorAll<HTMLInputElement>('.options input')];

/** Shows or hides the poll. A hidden one is not published, whatever it holds. */
export function showPoll(shown = part('.poll-box').hidden) {
  part('.poll-box').hidden = !shown;
  part('[name=poll]').ariaExpanded = String(shown);
}

export function togglePoll() {
  showPoll();
  question().focus();
}

const drawOption = (value: string, i: number) => html`
  <div class="field"><input maxlength="80" placeholder="Opção ${i + 1}" aria-label="Opção ${i + 1}" value="${value}"></div>`;

export function addOption() {
  const count = options().length;
  if (count >= MOST_OPTIONS) return avisoRapido('Máximo de 6 opções.');
  add(part('.options'), drawOption('', count));
  options().at(-1)?.focus();
}

/** The poll as it is typed so far; none while it is hidden. */
export const typedPoll = (): Poll | null =>
  part('.poll-box').hidden ? null : { question: question().value, options: options().map(({ value }) => value) };

export function isPollBegun() {
  const typed = typedPoll();
  return !!typed && [typed.question, ...typed.options].some((text) => text.trim());
}

/** The poll that can be published, if there is one. */
export function collectPoll(): Poll | null {
  const typed = typedPoll();
  if (!typed || !isPollBegun()) return null;
  const asked = typed.question.trim();
  const filled = typed.options.map((option) => option.trim()).filter(Boolean);
  if (asked.length >= 3 && filled.length >= 2) return { question: asked, options: filled };
  avisoRapido('Enquete: pergunta + pelo menos 2 opções.');
  return null;
}

/** Fills the poll; without one it is hidden again, with two empty options. */
export function fillPoll(poll: Poll | null) {
  question().value = poll?.question ?? '';
  put(part('.options'), html`${(poll?.options ?? ['', '']).map(drawOption)}`);
  showPoll(!!poll);
}
