/** What other features may call. */
export { rideAddress, traziIrPara } from './customer/go-to';
export { traziTemPonto } from './customer/text';
