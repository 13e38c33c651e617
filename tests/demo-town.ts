import { startServer } from './server';

/** Where the filled town lies that tests take their copies from. */
export const demoTown = 'test-results/demo-town';

/** Fills the town once, before the tests begin. */
export default async function fillOnce() {
  const server = await startServer({ DATA_DIR: demoTown });
  await server.stop();
}
