/** Direct messages: the list of conversations, and the open one. */
export { showConversaView } from './conversation';
export { pollDmMessages } from './conversation/messages';
export { showMensagensView } from './list';
