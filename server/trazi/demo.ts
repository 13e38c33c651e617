import { db } from '../core/db';
import { person } from '../demo/people';
import { drivers } from './schema';

export function fillDemo() {
  const { id, city } = person('zeca');
  db.insert(drivers).values({ account_sub: id, city }).run();
}
