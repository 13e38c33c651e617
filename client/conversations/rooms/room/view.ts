import { must } from '../../../shell/dom/query';
import { add, put } from '../../../shell/html';
import voiceCard from '../../calls/room/card.html';
import markup from './room.html';
import '../../chat/chat.css';
import '../rooms.css';
import './room.css';

/** The section of the open room. Importing it fills it, so its elements can be looked up when a module loads. */
export const view = must('#view-grupo');
put(view, markup);
add(must('#grupo-paineis', view), voiceCard);
