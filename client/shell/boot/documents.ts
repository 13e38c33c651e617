/**
 * Addresses that are documents of their own: the browser loads them, and the main page has no view for them. The studio's ends
 * in a slash, and a partner store's name is no account's id.
 */
export const documents = /^\/((admin|viagem|baixar|redefinir|privacidade)(\/|$)|estudio\/|loja\/(?!u_))/;
