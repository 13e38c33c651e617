import type { Feature } from '../core/feature';
import { settleReceived } from './charges';

export const paymentsFeature: Feature = { routes: [], jobs: [{ everyMs: 1000, run: settleReceived }] };
