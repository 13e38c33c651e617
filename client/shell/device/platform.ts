/** Whether the page runs as an installed app. */
export const pwaRodandoComoApp = () =>
  matchMedia('(display-mode: standalone)').matches || (navigator as { standalone?: boolean }).standalone === true;

/** Whether the system is set to show little motion. */
export const prefersReducedMotion = () => matchMedia('(prefers-reduced-motion: reduce)').matches;

/** An iPhone or an iPad, also one that calls itself a Mac. */
export const pwaEhIOS = () =>
  /iphone|ipad|ipod/i.test(navigator.userAgent) || (/macintosh/i.test(navigator.userAgent) && navigator.maxTouchPoints > 1);

export const ehAndroid = () => /android/i.test(navigator.userAgent);
