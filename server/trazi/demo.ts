import { db } from '../core/db';
import { person } from '../demo/people';
import { drivers } from './drivers/schema';

export function fillDemo() {
  const { id, city } = person('zeca');
  db.insert(drivers).values({ account_sub: id, city, online: true }).run();
}
