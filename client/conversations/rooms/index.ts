/** Open rooms and private groups: their lists, and the open one. */
export { showGruposView } from './lists';
export { showGrupoView } from './room';
