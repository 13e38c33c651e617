/** What other features may call. */
export { rideAddress } from './customer/go-to';
export { traziTemPonto } from './customer/text';
