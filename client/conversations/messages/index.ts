/** The conversations of two people: their list, and the one on screen. */
export { leaveConversa, showConversaView } from './conversation';
export { pollDmMessages } from './conversation/messages';
export { loadConversas, prRenderLista, showMensagensView } from './list';
export { dm } from './state';
