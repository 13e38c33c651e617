/** What other features may call. */
export { isOver, rideUrl } from './events/ride';
