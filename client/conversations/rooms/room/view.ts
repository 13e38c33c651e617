import { $ } from '../../../shell/dom/query';
import { add, put } from '../../../shell/html';
import voice from '../../calls/room-card.html';
import view from './room.html';
import './room.css';

// First of all: the files around this one look for their parts of it as soon as they run.
put($('#view-grupo') as HTMLElement, view);
add($('#grupo-paineis') as HTMLElement, voice);

/** A part of an open room, by its id. */
export const part = <E extends HTMLElement = HTMLElement>(id: string) => $<E>(`#${id}`) as E;
