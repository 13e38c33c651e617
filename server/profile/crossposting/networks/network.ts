import type { Media } from '../../../media/schema';
import type { OutsideChannel } from '../schema';

/** One post as it goes out; a long text may need several. */
export interface OutgoingPost {
  text: string;
  file?: Media;
  /** The network's id of the post before it in a sequence. */
  replyTo: string;
  /** The same each time this post is tried. */
  key: string;
}

/** Who a credential speaks for. */
export interface NetworkAccount {
  external_id: string;
  username: string;
  name: string;
  /** How long a post may be, where the network says so. */
  text_limit?: number;
}

/** What an outside network does for the channel. Failures are thrown as a `NetworkFailure`. */
export interface Network {
  /** A text's length as the network counts it. */
  measure(text: string): number;
  /** How long the text of a first post may be, and of those after it. */
  limits(channel: Pick<OutsideChannel, 'text_limit'>, hasFile: boolean): [first: number, next: number];
  /** The largest file that it takes, in megabytes. */
  maxMegabytes: { image: number; video: number };
  /** Asks the network who a token belongs to. */
  identify(token: string): Promise<NetworkAccount>;
  /** Publishes, and gives the network's id of the post. */
  publish(channel: OutsideChannel, token: string, post: OutgoingPost): Promise<string>;
}

/** What went wrong at a network, in words for the member. */
export class NetworkFailure extends Error {
  constructor(
    message: string,
    /** "refused": nothing was published. "revoked": nor will it be until the member reconnects. "uncertain": it may have been. */
    readonly kind: 'refused' | 'revoked' | 'uncertain' = 'refused',
  ) {
    super(message);
  }
}

const NEVER_CONNECTED = new Set(['ECONNREFUSED', 'ENOTFOUND', 'EAI_AGAIN', 'EHOSTUNREACH', 'ENETUNREACH', 'UND_ERR_CONNECT_TIMEOUT']);

/** For a request without an answer: whether it reached the network is known only where no connection was made. */
export function connectionFailure(network: string, error: unknown) {
  for (
    let cause = error as { code?: string; cause?: unknown; error?: unknown } | undefined;
    cause;
    cause = (cause.cause ?? cause.error) as typeof cause
  ) {
    if (NEVER_CONNECTED.has(cause.code ?? '')) return new NetworkFailure(`Não conseguimos falar com o ${network} agora.`);
  }
  return new NetworkFailure(`O ${network} não confirmou se recebeu.`, 'uncertain');
}
