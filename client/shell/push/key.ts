/** The server's public key as a push subscription takes it. */
export const urlBase64ToUint8Array = (text: string) =>
  Uint8Array.from(atob(text.replaceAll('-', '+').replaceAll('_', '/')), (sign) => sign.charCodeAt(0));
