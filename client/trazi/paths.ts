/** Where one ride is asked about and changed. */
export const ridePath = (code: string, action: string) => `/api/trazi/rides/${encodeURIComponent(code)}/${action}`;

/** The same of an order. */
export const orderPath = (code: string, action: string) => `/api/trazi/orders/${encodeURIComponent(code)}/${action}`;
