/** Open rooms and private groups: their lists, and the one on screen. */
export { showGruposView } from './lists';
export { leaveGrupo, showGrupoView } from './room';
