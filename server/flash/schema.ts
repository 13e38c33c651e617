/** Its tables: none yet. */
export {};
