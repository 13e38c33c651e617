import { datingProfiles } from '../../../server/vovovo/schema';
import { type Fill, insertRows } from '../town';

export const fill: Fill = ({ people, me }) => {
  insertRows(datingProfiles, people.length / 2, (i) => ({ account_sub: (people[2 * i] ?? me).id, enabled: true, age: 30 }));
  return [{ name: 'vovovo: own profile', path: '/api/vovovo/profile' }];
};
