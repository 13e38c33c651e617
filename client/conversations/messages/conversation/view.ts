import { $ } from '../../../shell/dom/query';
import { put } from '../../../shell/html';
import view from './conversation.html';
import './conversation.css';

// First of all: the files around this one look for their parts of it as soon as they run.
put($('#view-conversa') as HTMLElement, view);

/** A part of an open conversation, by its id. */
export const part = <E extends HTMLElement = HTMLElement>(id: string) => $<E>(`#${id}`) as E;
