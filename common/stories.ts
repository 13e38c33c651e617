// The signs under which reactions are sent and counted.
export const HEART = '❤️';

export const ARROW = '🏹';
