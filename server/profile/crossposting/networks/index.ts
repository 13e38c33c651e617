import { mastodon } from './mastodon';
import type { Network } from './network';
import { telegram } from './telegram';

export const networks: Record<'telegram' | 'mastodon', Network> = { telegram, mastodon };

export type { Network, NetworkAccount, OutgoingPost } from './network';
export { NetworkFailure } from './network';
