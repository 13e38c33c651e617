import { must } from '../../../shell/dom/query';
import { put } from '../../../shell/html';
import markup from './conversation.html';
import '../../chat/chat.css';
import './conversation.css';

/** The section of the open conversation. Importing it fills it, so its elements can be looked up when a module loads. */
export const view = must('#view-conversa');
put(view, markup);
