import { formatDate } from '../../../common/dates';
import { formatCents, plainCents } from '../../../common/money';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../../common/time';
import { serverNow } from '../../shell/net/clock';

export const R$ = (cents?: number | null) => formatCents(cents ?? 0);
export const reais = (cents?: number | null) => plainCents(cents ?? 0);
export const reaisMoeda = (cents?: number | null) => `R$\u00a0${reais(cents)}`;

export const data = (ms?: number | null) => (ms ? formatDate(ms) : '—');

export const dataHora = (ms?: number | null) =>
  ms ? new Date(ms).toLocaleString('pt-BR', { dateStyle: 'short', timeStyle: 'short' }) : '—';

/** How long ago something was; from a week on, its date. */
export function quando(ms?: number | null, now = serverNow()) {
  if (!ms || !Number.isFinite(ms)) return '—';
  const age = now - ms;
  if (age < MINUTE_MS) return 'agora';
  if (age < HOUR_MS) return `${Math.round(age / MINUTE_MS)} min atrás`;
  if (age < DAY_MS) return `${Math.round(age / HOUR_MS)} h atrás`;
  return age < 7 * DAY_MS ? `${Math.round(age / DAY_MS)} d atrás` : data(ms);
}

const DEVICES = new Map([
  ['mobile', '📱 celular'],
  ['tablet', '📱 tablet'],
  ['desktop', '💻 computador'],
]);

export const aparelhoNome = (kind?: string | null) => (kind ? (DEVICES.get(kind.toLowerCase()) ?? kind) : '—');

/** 12345 as "12.345". */
export const thousands = (count?: number | null) => (count ?? 0).toLocaleString('pt-BR');
