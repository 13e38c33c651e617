/** What other features may call. */
export { ligarVoz } from './calls/dial';
export { som } from './calls/sounds';
export { abrirConversaCom } from './contact';
export { showNoticeSettings } from './notices/settings';
export { abrirPapoCom } from './open';
