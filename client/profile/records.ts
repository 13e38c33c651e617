/** What the server sends. */
export {};
