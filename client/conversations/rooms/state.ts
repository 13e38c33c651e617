import type { GrupoDetalhe } from './records';

/** The screens of rooms and groups. It lives as long as the page. */
export const grupos = {
  /** What the lists are narrowed to; empty for all. */
  region: '',
  tema: '',
  /** What the create form makes. */
  formTipo: 'publica' as 'publica' | 'privada',
  /** The room on screen, or the last one that was. */
  current: null as GrupoDetalhe | null,
  /** Grows with each opening and leaving: a late answer knows that it is late. */
  opened: 0,
};
