import { $ } from '../../shell/dom/query';
import { element } from '../../shell/html';
import view from './create.html';
import './create.css';

/** Where a story gets its words and is published, and its parts by their ids. */
export const panel = element<HTMLDialogElement>(view);
export const el = <E extends HTMLElement = HTMLInputElement>(id: string) => $<E>(`#${id}`, panel) as E;
