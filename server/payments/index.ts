import type { Feature } from '../core/feature';
import { payTestCharges } from './gateway';

export const paymentsFeature: Feature = { routes: [], jobs: [{ everyMs: 1000, run: payTestCharges }] };
