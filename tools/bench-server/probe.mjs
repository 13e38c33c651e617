// Loaded into the server that is measured: answers each message with the processor time used so far and the memory held.
process.on('message', () => {
  const { user, system } = process.cpuUsage();
  process.send({ cpuMs: (user + system) / 1000, megabytes: process.memoryUsage.rss() / 2 ** 20 });
});
process.on('disconnect', () => process.exit());
