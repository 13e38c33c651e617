/** What other features may call. */
export {};
