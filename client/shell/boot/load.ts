const failures = new Map<string, number>();

/**
 * Fetches a script of ours, with all that it imports, and runs it; once for each address. False when that failed. Some
 * browsers remember a failure by its address, so the next try has another one.
 */
export async function loadScript(address: string): Promise<boolean> {
  const failed = failures.get(address);
  try {
    await import(failed ? `${address}&again=${failed}` : address);
    return true;
  } catch (error) {
    console.warn('[vorale]', error);
    failures.set(address, (failed ?? 0) + 1);
    return false;
  }
}
