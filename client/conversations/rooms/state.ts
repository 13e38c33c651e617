import type { Group, GrupoDetalhe } from './records';

/** The state of the screens of rooms and groups. It lives as long as the page. */
export const grupos = {
  /** The filters of the two lists; empty for all. */
  region: '',
  tema: '',
  /** What the create form makes. */
  formTipo: 'publica' as Group['tipo'],
  /** The room on screen, or the last one that was; null while it loads. */
  current: null as GrupoDetalhe | null,
  /** The signal of that room's route: aborted once it has been left. */
  signal: AbortSignal.abort(),
};

/** The API path of the room on screen. */
export const groupPath = () => `/api/groups/${grupos.current?.group.id}`;
