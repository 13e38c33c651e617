/** Keeps the screen on, where the device allows it, until the returned function is called. */
export function keepAwake() {
  let lock: WakeLockSentinel | undefined;
  let wanted = true;
  // The browser releases the lock whenever the page is hidden.
  const request = async () => {
    if (document.hidden || !wanted) return;
    const acquired = await navigator.wakeLock?.request('screen').catch(() => undefined); // an empty battery forbids it
    if (wanted) lock = acquired;
    else void acquired?.release();
  };
  document.addEventListener('visibilitychange', request);
  void request();
  return () => {
    wanted = false;
    document.removeEventListener('visibilitychange', request);
    void lock?.release();
  };
}
