/** Imports the server's code into the test's own process, with an empty database. Settings are read once, at the first import. */
export async function importServer() {
  process.env.DATA_DIR = `${process.env.TEST_FOLDER}/in-process-${process.pid}`;
  const { settings } = await import('../../server/core/settings');
  if (settings.dataDir !== process.env.DATA_DIR) throw new Error('Import settings only after importServer.'); // or your own town changes
  const { db } = await import('../../server/core/db');
  delete process.env.DATA_DIR;
  return { db, ...(await import('../../server/app')) };
}
