import { formatDayAndClock } from '../../../common/dates';

/** "18 de jul., 19:05"; empty without a time. */
export const checkinQuando = (time: number | null | undefined) => (time ? formatDayAndClock(time) : '');
