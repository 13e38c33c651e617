import type { Recorded } from '../../shell/device/record';

/** What a voice note is recorded as: the first one that the browser supports. */
export const AUDIO_TYPES = ['audio/webm;codecs=opus', 'audio/webm', 'audio/mp4', 'audio/ogg'];

const MIN_BYTES = 1200;

export const isWorthKeeping = ({ blob, seconds }: Recorded) => seconds >= 1 && blob.size >= MIN_BYTES;
