import { icon } from './icon';

/** Placed before "Impulsionar". Apart from the helpers, because the page brings every icon that its first scripts name. */
export const ICO_BOOST = icon('megaphone');
