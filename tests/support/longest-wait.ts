/** How many milliseconds somebody else waited for an answer, at most, while `work` went on. */
export async function longestWait({ url }: { url: string }, work: () => Promise<unknown>) {
  let longest = 0;
  let isOver = false;
  const ask = async () => {
    while (!isOver) {
      const asked = performance.now();
      await (await fetch(`${url}/api/session`)).text();
      longest = Math.max(longest, performance.now() - asked);
    }
  };
  const asking = ask();
  try {
    await work();
  } finally {
    isOver = true;
    await asking;
  }
  return longest;
}
