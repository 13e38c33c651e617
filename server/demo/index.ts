import { db } from '../core/db';
import { filledDemos } from '../core/schema';
import { startupTransaction } from '../core/write';
import { features } from '../features';

/** Runs each feature's demo that has not run in this data folder yet. One that is interrupted leaves no rows, and runs again. */
export async function fillTown() {
  const filled = db.select().from(filledDemos).all();
  for (const [feature, { demo }] of Object.entries(features)) {
    if (!demo || filled.some((row) => row.feature === feature)) continue;
    const { fillDemo } = await demo();
    await startupTransaction(async () => {
      await fillDemo();
      db.insert(filledDemos).values({ feature }).run();
    });
  }
}
