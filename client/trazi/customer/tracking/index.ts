export { initTraziTracking } from './actions';
export { openRide, traziTrackIniciar, traziTrackRetomar } from './follow';
export { codeOfRide } from './last-ride';
export { TRAZI_TRACK } from './state';
export { TRAZI_STATUS_CLIENTE, TRAZI_TRACK_VISUAL } from './status';
