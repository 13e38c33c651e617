/** Addresses that are documents of their own: the browser loads them, and the main page has no view for them. */
export const documents = /^\/(admin|viagem|baixar|redefinir|privacidade)(\/|$)/;
