import { must } from '../../../shell/dom/query';
import { element } from '../../../shell/html';
import view from './create.html';
import './create.css';

/** The creation panel: preview, caption and dating card. */
export const panel = element<HTMLDialogElement>(view);
export const el = <E extends HTMLElement = HTMLInputElement>(id: string) => must<E>(`#${id}`, panel);

export const closeStoryCreate = () => panel.close();
