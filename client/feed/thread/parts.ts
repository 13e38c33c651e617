export { commentActions } from './actions';
export { commentContent } from './comment';
export { registrarVisualizacoesComentarios } from './views';
