/** The conversations of two people: their list, and the one on screen. */
export { leaveConversa, showConversaView } from './chat';
export { loadConversas, prRenderLista, showMensagensView } from './list';
export { dm } from './state';
export { pollDmMessages } from './talk';
