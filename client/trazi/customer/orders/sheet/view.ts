import { must } from '../../../../shell/dom/query';
import { element, type Markup } from '../../../../shell/html';
import markup from './sheet.html';
import './sheet.css';

export const sheet = element<HTMLDialogElement>(markup as Markup);
document.body.append(sheet);

/** A field or a place of the sheet, by the end of its id. */
export const part = <E extends HTMLElement = HTMLElement>(name: string) => must<E>(`#trazi-sheet-${name}`, sheet);
