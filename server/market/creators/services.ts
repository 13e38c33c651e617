import type { Service } from '../../../client/market/creators/records';
import { oneOf } from '../../core/validate';

export const SERVICE_LABELS: Record<Service, string> = {
  producao: 'Só a produção do vídeo',
  campanha: 'Produção + divulgação no Rivir',
};

export const service = oneOf(['producao', 'campanha'], 'O serviço');
