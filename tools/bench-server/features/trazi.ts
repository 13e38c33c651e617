import type { Fill } from '../town';
import { fillDesk } from './desk';
import { fillOrders } from './orders';

export const fill: Fill = (town) => [
  { name: 'trazi: free drivers', path: `/api/trazi/livres?city=${town.me.city}` },
  ...fillDesk(town),
  ...fillOrders(town),
];
