import { Collection, inOneWrite } from '../core/store';
import { friends } from './calls';
import { cityLife } from './city-life';
import { conversations } from './conversations';
import { editorial } from './editorial';
import { events } from './events';
import { groups } from './groups';
import { bells } from './notices';
import { people } from './people';
import { posts } from './posts';
import { promoted } from './promoted';
import { stickers } from './stickers';
import { stories } from './stories';

/** What fills the town, in this order. A feature brings its own people and things in a file of its own and adds its line. */
const steps: Record<string, () => unknown> = {
  people,
  posts,
  groups,
  events,
  editorial,
  cityLife,
  conversations,
  friends,
  stickers,
  stories,
  promoted,
  bells,
};

const done = new Collection<{ id: string; at: number }>('demo');

/** Runs what has not run in this data folder yet, so that a town from last week gets this week's things, too. */
export async function fillTown() {
  for (const [id, fill] of Object.entries(steps)) {
    if (done.get(id)) continue;
    await inOneWrite(async () => {
      await fill();
      done.add({ id, at: Date.now() });
    });
  }
}
