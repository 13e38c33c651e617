/** Imports the server's code into the test's own process, with an empty database. Settings are read once, at the first import. */
export async function importServer() {
  process.env.DATA_DIR = `${process.env.TEST_FOLDER}/in-process-${process.pid}`;
  const { db } = await import('../../server/core/db');
  delete process.env.DATA_DIR;
  return { db, ...(await import('../../server/app')) };
}
