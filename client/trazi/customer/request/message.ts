import { must } from '../../../shell/dom/query';
import { view } from './view';

const line = must('#ride-hint', view);

/** The form's one line for what is missing and what became of the ride; an empty text hides it. */
export function showMessage(text: string, isError = true) {
  line.textContent = text;
  line.hidden = !text;
  line.className = isError ? 'notice danger' : 'notice success';
}
