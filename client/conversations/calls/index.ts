/** What the page knows of calls without their module: those that came to nothing, and the last ones of a conversation. */
export { prCarregarChamadas } from './history';
export {
  carregarChamadasPendentes,
  esquecerChamadasPendentes,
  marcarChamadasVistas,
  renderAlertaChamadaFlutuante,
  renderChamadasPendentesLista,
} from './pending';
