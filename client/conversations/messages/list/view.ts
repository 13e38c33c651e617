import { must } from '../../../shell/dom/query';
import { put } from '../../../shell/html';
import markup from './list.html';
import '../../chat/panes.css';
import './list.css';

/** The section of the conversation list. Importing it fills it, so its elements can be looked up when a module loads. */
export const view = must('#view-mensagens');
put(view, markup);
