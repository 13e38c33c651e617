/** Ticks for a page that gets no display frames: its own timers would run once a second there. */
setInterval(() => postMessage(null), 1000 / 30);
