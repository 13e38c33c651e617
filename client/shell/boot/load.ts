/**
 * Fetches a script of ours, with all that it imports, and runs it; once for each address. False when that failed. The second try has
 * an address of its own: under the first one some browsers remember the failure, and any of them may have kept the script of a newer
 * build that was taken back since.
 */
export async function loadScript(address: string): Promise<boolean> {
  try {
    await import(address).catch(() => import(`${address}&again=${Date.now()}`));
    return true;
  } catch (error) {
    console.warn('[vorale]', error);
    return false;
  }
}
