export { commentActions } from './actions';
export { commentContent } from './comment';
export { addPage } from './pages';
export { registrarVisualizacoesComentarios } from './views';
