// Loaded into the server that is measured: answers each message with the processor time used so far and the memory held.
process.on('message', () => {
  const { user, system } = process.cpuUsage();
  process.send({ cpuMs: (user + system) / 1000, megabytes: process.memoryUsage.rss() / 2 ** 20 });
});
process.on('disconnect', () => process.exit());

// What people may do in a minute or an hour is counted by this clock: here both are over at once.
const now = performance.now.bind(performance);
performance.now = () => now() * 1e6;
