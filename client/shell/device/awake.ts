/** Keeps the screen on, where the device allows it, until the function that comes back is called. */
export function keepAwake() {
  let lock: WakeLockSentinel | undefined;
  let wanted = true;
  // A page that was out of sight has lost it.
  const ask = async () => {
    if (document.hidden || !wanted) return;
    const given = await navigator.wakeLock?.request('screen').catch(() => undefined); // an empty battery forbids it
    if (wanted) lock = given;
    else void given?.release();
  };
  document.addEventListener('visibilitychange', ask);
  void ask();
  return () => {
    wanted = false;
    document.removeEventListener('visibilitychange', ask);
    void lock?.release();
  };
}
