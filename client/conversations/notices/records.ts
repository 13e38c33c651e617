import type { NoticeGroup } from '../../../common/notices';

/** The quiet hours, in minutes after midnight; null for none. */
export interface Silencio {
  silencio_inicio: number | null;
  silencio_fim: number | null;
}

/** Notices that are switched on and off together. */
export interface GrupoAviso {
  id: NoticeGroup;
  rotulo: string;
  descricao?: string;
}

/** The reply of "/api/avisos". */
export interface AvisosReply extends Silencio {
  ok: boolean;
  grupos: GrupoAviso[];
  desligados: string[];
}
