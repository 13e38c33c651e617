/** Helps a caller's browser to find a way when the server can't be asked for a better list. */
export const PUBLIC_STUN = 'stun:stun.l.google.com:19302';
