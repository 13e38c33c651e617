/** What other features may call. */
export { ligarVoz } from './calls/dial';
export { abrirPapoCom } from './open';
