import { must } from '../../../shell/dom/query';
import type { PointName } from './points';
import { view } from './view';

const line = must('#ride-hint', view);

/** What the line speaks of, if it is one thing. */
let subject: Subject | undefined;
type Subject = PointName | 'horario';

/** The form's one line for what is missing and what became of the ride; an empty text hides it. */
export function showMessage(text: string, { isError = true, about }: { isError?: boolean; about?: Subject } = {}) {
  subject = about;
  line.textContent = text;
  line.hidden = !text;
  line.className = isError ? 'notice danger' : 'notice success';
}

/** Somebody has changed what the line may speak of: it is no longer true. */
export const outdateMessage = (changed: Subject) => (!subject || subject === changed) && showMessage('');
