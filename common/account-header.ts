/**
 * Names an account: in a reply the one that the server answered, in a request the one that the page shows (empty for a guest). All
 * pages of a browser share one cookie, which may have come to stand for another account.
 */
export const ACCOUNT_HEADER = 'vorale-conta';
