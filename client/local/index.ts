/** What other features may call. */
export { rideUrl } from './events/ride';
