/** What other features may call: the panel of emoji and stickers. */
export * from './panel';
