import { drivers } from '../../../server/trazi/drivers/schema';
import { type Fill, insertRows } from '../town';
import { fillOrders } from './orders';

export const fill: Fill = (town) => {
  const { people, me } = town;
  insertRows(drivers, people.length / 10, (i) => {
    const { id, city } = people[10 * i] ?? me;
    return { account_sub: id, city };
  });
  return [{ name: 'trazi: free drivers', path: `/api/trazi/livres?city=${me.city}` }, ...fillOrders(town)];
};
