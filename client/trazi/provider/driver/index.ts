import type { Route } from '../../../shell/router';

/** Opens the driver's panel. */
export function openDriverPanel(_route: Route) {}
