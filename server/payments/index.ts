import type { Feature } from '../core/feature';
import { chargeRoutes } from './charges';
import { payTestCharges } from './gateway';

export const paymentsFeature: Feature = { routes: [chargeRoutes], jobs: [{ everyMs: 1000, run: payTestCharges }] };
