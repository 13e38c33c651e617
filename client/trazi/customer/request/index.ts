import type { Route } from '../../../shell/router';
import './view';

/** Opens the ride's screen. */
export function initTraziCorridaTela(_route: Route) {}
